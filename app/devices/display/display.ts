/** The display's side of the bridge. Its settings belong to this machine; the server never sees them. */
import type { Host } from '../../host.ts';
import { whyTaken } from '../neighbours.ts';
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

/** `changed` is told when the port that another device may have waited for is free. */
export function addDisplay(
  { config, handle }: Pick<Host, 'config' | 'handle'>,
  ports: Ports,
  changed: () => Promise<void>,
) {
  const driver = createDisplayDriver(ports);
  const saved = () => displayConfig(config.load());
  const applyCustomerDisplaySettings = () => driver.applySettings(saved());

  async function withoutDriver(): Promise<DisplayAnswer | undefined> {
    const error = await driver.load();
    return error ? { ok: false, error: BUILD_HINT, load_error: error } : undefined;
  }

  /** Answers why the choice was not stored. */
  function store({ enabled, port }: Partial<DisplayConfig>): string | undefined {
    const before = config.load();
    const next = { ...before };
    if (enabled !== undefined) next.customer_display_enabled = Boolean(enabled);
    if (typeof port === 'string' && port.trim()) next.customer_display_port = port.trim();
    const wanted = displayConfig(next);
    const taken = wanted.enabled && whyTaken('display', wanted.port, next);
    if (taken) return taken;
    const isSame = JSON.stringify(wanted) === JSON.stringify(displayConfig(before));
    return config.save(next) || isSame ? undefined : NOT_SAVED;
  }

  handle({
    'customer-display:get-config': saved,
    'customer-display:save-config': async (payload) => {
      const unsaved = store(payload ?? {});
      const settings = saved();
      const refusal = settings.enabled ? await withoutDriver() : undefined;
      // Also when nothing was stored: a test may have left another port open than the disk names.
      const applied = refusal ?? withAdvice(await applyCustomerDisplaySettings(), settings.port);
      await changed();
      return { ...settings, ...(unsaved ? { ok: false, error: unsaved } : applied) };
    },
    'customer-display:list-ports': async () => ({ ok: true, ports: await driver.listPorts() }),
    'customer-display:status': driver.getStatus,
    'customer-display:show-amount': driver.showAmount,
    'customer-display:show-text': driver.showAmount,
    'customer-display:clear': driver.clear,
    // The tested port stays open until the settings are applied again.
    'customer-display:test': async (options) => {
      const port = String(options?.port || saved().port);
      const taken = whyTaken('display', port, config.load());
      if (taken) return { ok: false, error: taken };
      const opened =
        (await withoutDriver()) ?? withAdvice(await driver.applySettings({ enabled: true, port }), port);
      return opened.ok ? driver.test() : opened;
    },
  });

  return { applyCustomerDisplaySettings, clear: driver.clear, close: driver.close };
}
