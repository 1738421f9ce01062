/** Handles the pages' requests about the serial scanner. Its settings stay on this machine. */
import type { Host } from '../../host.ts';
import { errorText } from '../../records/result.ts';
import { createTaskQueue } from '../../task-queue.ts';
import { describePortConflict, portsOfOtherDevices } from '../port-conflicts.ts';
import type { Ports } from '../ports.ts';
import { type FailedAnswer, isSamePort, SETTINGS_NOT_SAVED } from '../records.ts';
import { createScannerDriver } from './driver.ts';
import { listInputDevices } from './keyboards.ts';
import type { ScannerApplied } from './records.ts';
import { addProductToScan } from './scan-product.ts';
import { scannerConfig, withScannerChoice } from './settings.ts';

/**
 * For requests whose promise may be rejected: the page gets an answer with a text instead of an
 * exception.
 */
const toFailedAnswer = (error: unknown): FailedAnswer => ({ ok: false, error: errorText(error) });

export function addScanner(host: Pick<Host, 'config' | 'database' | 'handle' | 'window'>, ports: Ports) {
  // Reads the settings anew at each call, so a save takes effect without a copy that must be kept
  // up to date.
  const savedSettings = () => scannerConfig(host.config.load());
  /** Keeps the codes in their order, because the search for a product delays only some of them. */
  const enqueueCode = createTaskQueue();
  const driver = createScannerDriver(ports, {
    code(scan) {
      // The search starts before the code enters the queue, so searches overlap and their delays
      // don't add up. Only the sending waits its turn: if A needs 8 ms and B has no search, B is
      // sent right after A.
      const scanWithProduct = addProductToScan(host.database, scan);
      return enqueueCode(async () => host.window.push('scanner:code', await scanWithProduct));
    },
    lost: (port) => host.window.push('scanner:lost', { port }),
  });

  /** Set if scanner and display use the same port. Only settings of an earlier version can do that. */
  let portConflict: string | undefined;

  // Brings the driver in line with the saved settings, so call it after saving. In a conflict the
  // driver is switched off, but `enabled` in the answer still shows what the settings ask for.
  async function applyScannerSettings(): Promise<ScannerApplied> {
    const { mode, port, baud, display_port } = savedSettings();
    const enabled = mode === 'serial';
    const isShared = enabled && display_port !== null && isSamePort(port, display_port);
    portConflict = isShared ? describePortConflict('scanner', port, host.config.load()) : undefined;
    if (!portConflict) return driver.applySettings({ enabled, port, baud });
    await driver.applySettings({ enabled: false });
    return { ok: false, enabled, port, baud, error: portConflict };
  }

  host.handle({
    'scanner:get-config': savedSettings,
    'scanner:save-config': (choice) => {
      const before = host.config.load();
      const next = withScannerChoice(before, choice ?? {});
      const wanted = scannerConfig(next);
      // Checked only for serial mode. As a keyboard the scanner opens no port, so any port name
      // may be stored then.
      const newConflict = wanted.mode === 'serial' && describePortConflict('scanner', wanted.port, next);
      if (newConflict)
        return { ok: false, enabled: before.scanner_mode === 'serial', error: newConflict, unsaved: true };
      // Unchanged settings are applied even if they can't be written, so on a full disk the page
      // can still have the port opened again.
      const isSame = JSON.stringify(next) === JSON.stringify(before);
      if (host.config.save(next) || isSame) return applyScannerSettings();
      return {
        ok: false,
        enabled: before.scanner_mode === 'serial',
        error: SETTINGS_NOT_SAVED,
        unsaved: true,
      };
    },
    'scanner:status': async () => {
      const status = await driver.getStatus();
      // The conflict goes first, because the driver was merely switched off and can't know the
      // reason.
      return { ...status, last_error: portConflict ?? status.last_error };
    },
    'scanner:list-ports': async () => ({ ok: true, ports: await ports.list() }),
    'scanner:list-devices': () => listInputDevices().catch(toFailedAnswer),
    'scanner:probe': (options) => driver.probe(options ?? {}).catch(toFailedAnswer),
    'scanner:find': (options) => {
      // The search must not open the ports of other devices: a receipt may be printed at the same time.
      const exclude = portsOfOtherDevices('scanner', host.config.load()).map(({ port }) => port);
      return driver.findScanner({ exclude, ...options }).catch(toFailedAnswer);
    },
  });

  return {
    applyScannerSettings,
    // For use after another device's settings have changed. Without a conflict it does nothing, so
    // a working scanner is not interrupted.
    async retryFreedPort(): Promise<void> {
      if (portConflict) await applyScannerSettings();
    },
    close: driver.close,
  };
}
