/** The scanner's side of the bridge. Its settings belong to this machine; the server never sees them. */
import type { Host } from '../../host.ts';
import { errorText } from '../../records/result.ts';
import type { Ports } from '../ports.ts';
import { isSamePort, NOT_SAVED, type Refusal } from '../records.ts';
import { createScannerDriver } from './driver.ts';
import { listInputDevices } from './keyboards.ts';
import type { ScannerApplied } from './records.ts';
import { scannerConfig, withChoice } from './settings.ts';

const refusal = (error: unknown): Refusal => ({ ok: false, error: errorText(error) });

export function addScanner(host: Pick<Host, 'config' | 'handle' | 'window'>, ports: Ports) {
  const saved = () => scannerConfig(host.config.load());
  const driver = createScannerDriver(ports, {
    code: (scan) => host.window.push('scanner:code', scan),
    lost: (port) => host.window.push('scanner:lost', { port }),
  });

  async function applyScannerSettings(): Promise<ScannerApplied> {
    const { mode, port, baud, display_port } = saved();
    const enabled = mode === 'serial';
    if (enabled && display_port && isSamePort(port, display_port)) {
      await driver.applySettings({ enabled: false });
      const error = `${port} занят дисплеем покупателя. Выберите другой порт сканера.`;
      return { ok: false, enabled, port, baud, error };
    }
    return driver.applySettings({ enabled, port, baud });
  }

  host.handle({
    'scanner:get-config': saved,
    'scanner:save-config': (choice) => {
      const before = host.config.load();
      const next = withChoice(before, choice ?? {});
      const isSame = JSON.stringify(next) === JSON.stringify(before);
      if (host.config.save(next) || isSame) return applyScannerSettings();
      return { ok: false, enabled: before.scanner_mode === 'serial', error: NOT_SAVED, unsaved: true };
    },
    'scanner:status': driver.getStatus,
    'scanner:list-ports': async () => ({ ok: true, ports: await ports.list() }),
    'scanner:list-devices': () => listInputDevices().catch(refusal),
    'scanner:probe': (options) => driver.probe(options ?? {}).catch(refusal),
    'scanner:find': (options) => {
      const { display_port } = saved();
      return driver.findScanner({ exclude: display_port ? [display_port] : [], ...options }).catch(refusal);
    },
  });

  return { applyScannerSettings, close: driver.close };
}
