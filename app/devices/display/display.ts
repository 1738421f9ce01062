/** Handles the pages' requests about the customer display. Its settings stay on this machine. */
import type { Host } from '../../host.ts';
import { describePortConflict } from '../port-conflicts.ts';
import type { Ports } from '../ports.ts';
import { isPortBusyError, isPortMissingError, SETTINGS_NOT_SAVED } from '../records.ts';
import { createDisplayDriver } from './driver.ts';
import type { DisplayAnswer, DisplayConfig } from './records.ts';
import { displayConfig } from './settings.ts';

const BUILD_HINT =
  'Драйвер serialport не собран под эту сборку программы. В её папке выполните «npm ci» и «npm rebuild serialport», затем перезапустите кассу.';

/**
 * Puts advice for the cashier before the two known kinds of port errors, and keeps the original
 * error after «Подробно:». Other errors keep their own text, and a successful answer passes
 * unchanged.
 */
function explainPortError(answer: DisplayAnswer, port: string): DisplayAnswer {
  if (answer.ok) return answer;
  const error = answer.error || 'Не удалось открыть порт';
  const withExplanation = (advice: string) => ({ ...answer, error: `${port} ${advice} Подробно: ${error}` });
  if (isPortBusyError(error)) {
    return withExplanation(
      'занят другой программой. Закрой Hercules / другую серверную утилиту, или попробуй другой порт.',
    );
  }
  if (isPortMissingError(error))
    return withExplanation('в системе нет. Проверьте кабель или нажмите «Найти дисплей».');
  return { ...answer, error };
}

/** `onPortFreed` is called after new settings: the scanner may be waiting for the display's old port. */
export function addDisplay(
  { config, handle }: Pick<Host, 'config' | 'handle'>,
  ports: Ports,
  onPortFreed: () => Promise<void>,
) {
  const driver = createDisplayDriver(ports);
  // Loads the configuration at each call, so that a handler sees the result of a save that has
  // just been made or refused.
  const savedSettings = () => displayConfig(config.load());
  const applyCustomerDisplaySettings = () => driver.applySettings(savedSettings());

  // Must be asked before the settings are applied: without the serial module the driver answers
  // `ok: true` with `noop`, and the page would take that for success.
  async function missingDriverAnswer(): Promise<DisplayAnswer | undefined> {
    const error = await driver.load();
    return error ? { ok: false, error: BUILD_HINT, load_error: error } : undefined;
  }

  /** Saves the settings. Returns the reason if they were not saved. */
  function saveChoice({ enabled, port }: Partial<DisplayConfig>): string | undefined {
    const before = config.load();
    const next = { ...before };
    // A field that the page leaves out keeps its saved value, and so does a blank port such as "
    // ".
    if (enabled !== undefined) next.customer_display_enabled = Boolean(enabled);
    if (typeof port === 'string' && port.trim()) next.customer_display_port = port.trim();
    const wanted = displayConfig(next);
    // A display that is switched off opens no port, so its port is checked for a conflict only
    // when it is on.
    const portConflict = wanted.enabled && describePortConflict('display', wanted.port, next);
    if (portConflict) return portConflict;
    // If the display's settings are the same as before, a failed save loses nothing and is not
    // reported. The texts can be compared because `displayConfig` builds its fields in a fixed
    // order.
    const isSame = JSON.stringify(wanted) === JSON.stringify(displayConfig(before));
    return config.save(next) || isSame ? undefined : SETTINGS_NOT_SAVED;
  }

  handle({
    'customer-display:get-config': savedSettings,
    'customer-display:save-config': async (payload) => {
      const saveError = saveChoice(payload ?? {});
      // Read again after the save: if it was refused, the old settings are applied and returned.
      const settings = savedSettings();
      const missingDriver = settings.enabled ? await missingDriverAnswer() : undefined;
      // Apply the settings even if nothing was saved: a test of the display may have left another port open.
      const applied = missingDriver ?? explainPortError(await applyCustomerDisplaySettings(), settings.port);
      // Comes after the settings were applied, because the driver closes the old port during that
      // step.
      await onPortFreed();
      // A save error replaces the result of applying, so the page does not see `ok: true` for
      // settings that were not kept.
      return { ...settings, ...(saveError ? { ok: false, error: saveError } : applied) };
    },
    'customer-display:list-ports': async () => ({ ok: true, ports: await driver.listPorts() }),
    'customer-display:status': driver.getStatus,
    'customer-display:show-amount': driver.showAmount,
    'customer-display:show-text': driver.showAmount,
    'customer-display:clear': driver.clear,
    // The tested port stays open until the settings are applied again.
    'customer-display:test': async (options) => {
      // A page can test a port before saving it. Without one, the saved port is tested, even if
      // the display is switched off.
      const port = String(options?.port || savedSettings().port);
      const portConflict = describePortConflict('display', port, config.load());
      if (portConflict) return { ok: false, error: portConflict };
      const opened =
        (await missingDriverAnswer()) ??
        explainPortError(await driver.applySettings({ enabled: true, port }), port);
      // The test amount is sent only after the port has opened. Otherwise the page gets the
      // explained reason.
      return opened.ok ? driver.test() : opened;
    },
  });

  return { applyCustomerDisplaySettings, clear: driver.clear, close: driver.close };
}
