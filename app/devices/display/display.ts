/** The display's side of the bridge. Its settings belong to this machine; the server never sees them. */
import type { Host } from '../../host.ts';
import type { Ports } from '../ports.ts';
import { NOT_SAVED, saysBusy, saysMissing } from '../records.ts';
import { createDisplayDriver } from './driver.ts';
import type { DisplayAnswer, DisplayConfig } from './records.ts';
import { displayConfig } from './settings.ts';

const BUILD_HINT =
  'Драйвер serialport не собран под эту сборку программы. В её папке выполните «npm ci» и «npm rebuild serialport», затем перезапустите кассу.';

function withAdvice(answer: DisplayAnswer, port: string): DisplayAnswer {
  if (answer.ok) return answer;
  const error = answer.error || 'Не удалось открыть порт';
  const told = (advice: string) => ({ ...answer, error: `${port} ${advice} Подробно: ${error}` });
  if (saysBusy(error)) {
    return told(
      'занят другой программой. Закрой Hercules / другую серверную утилиту, или попробуй другой порт.',
    );
  }
  if (saysMissing(error)) return told('в системе нет. Проверьте кабель или нажмите «Найти дисплей».');
  return { ...answer, error };
}

export function addDisplay({ config, handle }: Pick<Host, 'config' | 'handle'>, ports: Ports) {
  const driver = createDisplayDriver(ports);
  const saved = () => displayConfig(config.load());
  const applyCustomerDisplaySettings = () => driver.applySettings(saved());

  async function withoutDriver(): Promise<DisplayAnswer | undefined> {
    const error = await driver.load();
    return error ? { ok: false, error: BUILD_HINT, load_error: error } : undefined;
  }

  function store({ enabled, port }: Partial<DisplayConfig>): boolean {
    const before = config.load();
    const next = { ...before };
    if (enabled !== undefined) next.customer_display_enabled = Boolean(enabled);
    if (typeof port === 'string' && port.trim()) next.customer_display_port = port.trim();
    const isSame = JSON.stringify(displayConfig(next)) === JSON.stringify(displayConfig(before));
    return config.save(next) || isSame;
  }

  handle({
    'customer-display:get-config': saved,
    'customer-display:save-config': async (payload) => {
      const isStored = store(payload ?? {});
      const settings = saved();
      const refusal = settings.enabled ? await withoutDriver() : undefined;
      // Also after a failed write: a test may have left another port open than the disk names.
      const applied = refusal ?? withAdvice(await applyCustomerDisplaySettings(), settings.port);
      return { ...settings, ...(isStored ? applied : { ok: false, error: NOT_SAVED }) };
    },
    'customer-display:list-ports': async () => ({ ok: true, ports: await driver.listPorts() }),
    'customer-display:status': driver.getStatus,
    'customer-display:show-amount': driver.showAmount,
    'customer-display:show-text': driver.showAmount,
    'customer-display:clear': driver.clear,
    // The tested port stays open until the settings are applied again.
    'customer-display:test': async (options) => {
      const port = String(options?.port || saved().port);
      const opened =
        (await withoutDriver()) ?? withAdvice(await driver.applySettings({ enabled: true, port }), port);
      return opened.ok ? driver.test() : opened;
    },
  });

  return { applyCustomerDisplaySettings, clear: driver.clear, close: driver.close };
}
