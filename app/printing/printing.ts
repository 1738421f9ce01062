import { join } from 'node:path';
import type { Host } from '../host.ts';
import { cupsAddress } from './cups/address.ts';
import { addDirectPrint } from './escpos/direct-print.ts';
import { addEscposStore } from './escpos/escpos-store.ts';
import { createRawPrint } from './escpos/raw-print.ts';
import { createPrintHelper, type PrintHelper } from './print-helper.ts';
import { mergePrintSettings, storedPrintSettings } from './print-settings.ts';
import { addQueueCare } from './queue-care.ts';
import { createQueueWatch, type WatchQueue } from './queue-watch.ts';
import { addSilentPrint } from './silent-print.ts';

export const HELPER_PROGRAM = join(import.meta.dirname, 'helper', 'torvel-helper.ts');

/** For whoever else sends something to a print queue. */
export interface Printing {
  helper: PrintHelper;
  watchQueue: WatchQueue;
}

export function createPrinting(host: Host): Printing {
  const helper = createPrintHelper();
  helper.init({ exePath: HELPER_PROGRAM, runner: process.execPath, anyPlatform: cupsAddress() !== null });
  host.shell.onQuit(() => {
    helper.close();
    return 'go';
  });

  const watchQueue = createQueueWatch(host, helper);
  addSilentPrint(host, watchQueue);
  addQueueCare(host, helper);
  addPrintSettings(host);
  addDirectPrint(host, createRawPrint(helper, join(host.shell.userDataPath, 'prints')), watchQueue);
  addEscposStore(host);
  return { helper, watchQueue };
}

export function addPrintSettings({ config, handle }: Pick<Host, 'config' | 'handle'>): void {
  handle({
    'print:get-config': () => storedPrintSettings(config.load().print_settings),
    'print:save-config': (patch) => {
      const settings = config.load();
      const merged = mergePrintSettings(settings.print_settings, patch);
      config.save({ ...settings, print_settings: merged });
      return merged;
    },
  });
}
