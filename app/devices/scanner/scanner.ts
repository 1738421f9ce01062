/** The scanner's side of the bridge. Its settings belong to this machine; the server never sees them. */
import type { Host } from '../../host.ts';
import { inTurn } from '../../in-turn.ts';
import { errorText } from '../../records/result.ts';
import { neighboursOf, whyTaken } from '../neighbours.ts';
import type { Ports } from '../ports.ts';
import { isSamePort, NOT_SAVED, type Refusal } from '../records.ts';
import { createScannerDriver } from './driver.ts';
import { listInputDevices } from './keyboards.ts';
import type { ScannerApplied } from './records.ts';
import { scannerConfig, withChoice } from './settings.ts';
import { withProduct } from './with-product.ts';

const refusal = (error: unknown): Refusal => ({ ok: false, error: errorText(error) });

export function addScanner(host: Pick<Host, 'config' | 'database' | 'handle' | 'window'>, ports: Ports) {
  const saved = () => scannerConfig(host.config.load());
  /** Only some codes are looked up, and none may overtake another. */
  const inOrder = inTurn();
  const driver = createScannerDriver(ports, {
    code(scan) {
      const ready = withProduct(host.database, scan);
      return inOrder(async () => host.window.push('scanner:code', await ready));
    },
    lost: (port) => host.window.push('scanner:lost', { port }),
  });

  /** Settings of an earlier version may share a port. */
  let conflict: string | undefined;

  async function applyScannerSettings(): Promise<ScannerApplied> {
    const { mode, port, baud, display_port } = saved();
    const enabled = mode === 'serial';
    const isShared = enabled && display_port !== null && isSamePort(port, display_port);
    conflict = isShared ? whyTaken('scanner', port, host.config.load()) : undefined;
    if (!conflict) return driver.applySettings({ enabled, port, baud });
    await driver.applySettings({ enabled: false });
    return { ok: false, enabled, port, baud, error: conflict };
  }

  host.handle({
    'scanner:get-config': saved,
    'scanner:save-config': (choice) => {
      const before = host.config.load();
      const next = withChoice(before, choice ?? {});
      const wanted = scannerConfig(next);
      const taken = wanted.mode === 'serial' && whyTaken('scanner', wanted.port, next);
      if (taken) return { ok: false, enabled: before.scanner_mode === 'serial', error: taken, unsaved: true };
      const isSame = JSON.stringify(next) === JSON.stringify(before);
      if (host.config.save(next) || isSame) return applyScannerSettings();
      return { ok: false, enabled: before.scanner_mode === 'serial', error: NOT_SAVED, unsaved: true };
    },
    'scanner:status': async () => {
      const status = await driver.getStatus();
      return { ...status, last_error: conflict ?? status.last_error };
    },
    'scanner:list-ports': async () => ({ ok: true, ports: await ports.list() }),
    'scanner:list-devices': () => listInputDevices().catch(refusal),
    'scanner:probe': (options) => driver.probe(options ?? {}).catch(refusal),
    'scanner:find': (options) => {
      // A receipt that is printed meanwhile must find its port free.
      const exclude = neighboursOf('scanner', host.config.load()).map(({ port }) => port);
      return driver.findScanner({ exclude, ...options }).catch(refusal);
    },
  });

  return {
    applyScannerSettings,
    async takeFreedPort(): Promise<void> {
      if (conflict) await applyScannerSettings();
    },
    close: driver.close,
  };
}
