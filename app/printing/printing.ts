/*
 * Builds the printing part of the till: one print helper and one queue watch, which are handed to
 * the modules that answer print requests. The helper is initialised before the others receive it,
 * and it is closed when the till quits.
 */
import { join } from 'node:path';
import type { Host } from '../host.ts';
import { cupsAddress } from './cups/address.ts';
import { addDirectPrintRequests } from './escpos/direct-print.ts';
import { addEscposSettingsRequests } from './escpos/escpos-store.ts';
import { createRawPrint } from './escpos/raw-print.ts';
import { createPrintHelper, type PrintHelper } from './print-helper.ts';
import { mergePrintSettings, toPrintSettings } from './print-settings.ts';
import { addQueueRequests } from './queue-requests.ts';
import { createQueueWatch, type WatchQueue } from './queue-watch.ts';
import { addSilentPrintRequests } from './silent-print.ts';

export const HELPER_PROGRAM = join(import.meta.dirname, 'helper', 'torvel-helper.ts');

/** For other modules that send something to a print queue. */
export interface Printing {
  helper: PrintHelper;
  watchQueue: WatchQueue;
}

export function createPrinting(host: Host): Printing {
  const helper = createPrintHelper();
  helper.init({ exePath: HELPER_PROGRAM, runner: process.execPath, anyPlatform: cupsAddress() !== null });
  // A watch can run for over a minute, so without this a helper program could outlive the till.
  host.shell.onQuit(() => {
    helper.close();
    return 'go';
  });

  // The watch remembers in its own closure which queues are being watched. Everyone must share
  // this one, or a queue could be watched twice at the same time.
  const watchQueue = createQueueWatch(host, helper);
  addSilentPrintRequests(host, watchQueue);
  addQueueRequests(host, helper);
  addPrintSettingsRequests(host);
  addDirectPrintRequests(host, createRawPrint(helper, join(host.shell.userDataPath, 'prints')), watchQueue);
  addEscposSettingsRequests(host);
  return { helper, watchQueue };
}

export function addPrintSettingsRequests({ config, handle }: Pick<Host, 'config' | 'handle'>): void {
  handle({
    'print:get-config': () => toPrintSettings(config.load().print_settings),
    'print:save-config': (patch) => {
      // The whole configuration is loaded and written back, so that settings outside
      // `print_settings` are kept.
      const settings = config.load();
      const merged = mergePrintSettings(settings.print_settings, patch);
      config.save({ ...settings, print_settings: merged });
      return merged;
    },
  });
}
