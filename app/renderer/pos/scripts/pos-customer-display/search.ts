/**
 * Finds the port of the customer's display. The display can't answer, so the search sends a number to each
 * port in turn and asks the cashier whether the display shows it.
 */
import type { DisplayAnswer, DisplayConfig } from '../../../../devices/display/records.ts';
import { isPortBusyError, isSamePort } from '../../../../devices/records.ts';
import { errorText } from '../../../../records/result.ts';
import type { Tone } from '../../lib/state-line.ts';
import { fillSettings, portWork, showStatus, updatePortSearch } from './controls.ts';
import {
  availablePorts,
  type DisplayBridge,
  displayBridge,
  errorDetails,
  friendlyError,
  NO_DRIVER,
  PROBE_MAX_PORTS,
  portsOfOtherDevices,
} from './host.ts';
import { trackDisplay } from './telemetry.ts';

/**
 * One entry for each port the search got through. `error` comes with a port that did not open, and
 * `answer` with one that did. A port on which the search was stopped gets no entry.
 */
type PortResult = { port: string; open: boolean; error?: string; answer?: 'yes' | 'no' };

/**
 * Closing the settings window sets this even when no search runs, so each new search has to reset
 * it first.
 */
let isCancelled = false;
/**
 * Holds the resolver of the question on the screen, and is undefined while no question waits. An
 * answer that comes between two questions therefore does nothing.
 */
let resumeSearch: ((isLit?: boolean) => void) | undefined;

/**
 * Gives a rejected call the same shape as a refusal, so that one check of `ok` covers both.
 */
const failureAnswer = (error: unknown): DisplayAnswer => ({ ok: false, error: errorText(error) });

export function answerCustomerDisplayProbe(isLit: boolean): void {
  resumeSearch?.(isLit);
}

/** Stops the search. It finishes the port test that is running, then restores the old settings. */
export function cancelCustomerDisplayProbe(): void {
  // Both steps are needed. The flag stops the loop during a port test, when no question waits. The
  // call without an argument ends a waiting question with undefined, which `tryPorts` tells apart
  // from false, the answer "not lit".
  isCancelled = true;
  resumeSearch?.();
}

export async function startCustomerDisplayProbe(): Promise<void> {
  const host = displayBridge();
  // No await stands between this check and setting `isSearching`, so two quick presses can't start
  // two searches.
  if (!host || portWork.isBusy || portWork.isSearching) return;
  portWork.isSearching = true;
  isCancelled = false;
  showStatus('');
  updatePortSearch('Ищу порты…');
  try {
    showStatus(...(await searchPorts(host)));
  } catch (error) {
    showStatus(`Ошибка: ${errorText(error)}`, 'error');
  }
  // Reached after an error too, because the catch above keeps it. If the flag stayed set, no other
  // search could start and the window would no longer refill its settings.
  portWork.isSearching = false;
  updatePortSearch();
}

/**
 * Returns the text and tone of the final status line instead of showing them, so the caller has
 * one place that reports the end of a search.
 */
async function searchPorts(host: DisplayBridge): Promise<[string, Tone]> {
  const ports = await availablePorts(host);
  const status = await host.status();
  if (!status.serial_driver_loaded) {
    trackDisplay('probe', { result: 'no_driver', load_error: status.load_error?.slice(0, 160) ?? '' });
    return [NO_DRIVER, 'error'];
  }
  if (ports.length === 0) {
    trackDisplay('probe', { result: 'no_ports' });
    return [
      'Windows не видит ни одного COM-порта — табло подключено не через COM или порт выключен. Напишите в поддержку.',
      'error',
    ];
  }
  const skipped = await portsOfOtherDevices();
  // The ports of other devices are removed before the list is cut to `PROBE_MAX_PORTS`, so they
  // don't take the place of a port worth testing.
  const candidates = ports
    .map(({ path }) => path)
    .filter((path) => !Object.values(skipped).some((taken) => isSamePort(taken, path)))
    .slice(0, PROBE_MAX_PORTS);
  if (candidates.length === 0) {
    trackDisplay('probe', { result: 'no_ports', ...skipped });
    return ['Кроме портов сканера и принтера, COM-портов в системе нет. Напишите в поддержку.', 'error'];
  }
  // Read before the first test, because these settings are written back when no port is found.
  // Without them the search could not restore anything, so it does not begin.
  const oldSettings = await host.getConfig().catch(() => undefined);
  if (!oldSettings) return ['Не удалось прочитать настройки дисплея. Перезапустите кассу.', 'error'];

  const steps = await tryPorts(host, candidates);
  const found = steps.find(({ answer }) => answer === 'yes')?.port;
  // With old settings of COM3, disabled, a "yes" on COM5 saves COM5 as enabled. A "no" on each
  // port, or a stop, saves COM3 as disabled again.
  const settings: DisplayConfig = found ? { enabled: true, port: found } : oldSettings;
  const saved = await host.saveConfig(settings).catch(failureAnswer);
  const saveError = saved.ok === false ? friendlyError(saved) : '';
  fillSettings(settings, ports);
  // `found` is checked before `isCancelled`, because the window can be closed while the found port
  // is still being saved. That search counts as found.
  trackDisplay('probe', {
    result: found ? 'found' : isCancelled ? 'cancelled' : 'not_found',
    found_port: found ?? '',
    orig_port: oldSettings.port,
    orig_enabled: oldSettings.enabled,
    steps,
    ...skipped,
    save_error: saveError.slice(0, 120),
  });
  if (found && saveError) return [`Табло на ${found}, но сохранить не вышло: ${saveError}`, 'error'];
  if (found) return [`Дисплей найден на ${found} и сохранён`, 'success'];
  if (saveError) return [`Прежние настройки вернуть не удалось: ${saveError}. Перезапустите кассу.`, 'error'];
  return isCancelled ? ['Поиск остановлен, настройки прежние', 'neutral'] : [whyNotFound(steps), 'error'];
}

/**
 * Tests the ports one at a time and stops at the first "yes", so at most the last entry has that
 * answer.
 */
async function tryPorts(host: DisplayBridge, candidates: string[]): Promise<PortResult[]> {
  const steps: PortResult[] = [];
  for (const [at, port] of candidates.entries()) {
    if (isCancelled) break;
    updatePortSearch(`Проверяю ${port} (${at + 1} из ${candidates.length})…`);
    const tested = await host.test({ port }).catch(failureAnswer);
    // Checked again because the test takes time. Without this, a search stopped during the test
    // would still ask its question, and nobody might answer it.
    if (isCancelled) break;
    if (!tested.ok) {
      steps.push({ port, open: false, error: errorDetails(tested.error) });
      continue;
    }
    updatePortSearch(`${port}: на табло горит «12345.00»?`, true);
    // Waits without a time limit, until the cashier answers or the search is cancelled.
    const isLit = await new Promise<boolean | undefined>((resolve) => {
      resumeSearch = resolve;
    });
    resumeSearch = undefined;
    if (isLit === undefined) break;
    steps.push({ port, open: true, answer: isLit ? 'yes' : 'no' });
    if (isLit) break;
    // Removes the number before the next port is tried. A failure here is dropped, since the
    // answer for this port is already recorded.
    await host.clear().catch(failureAnswer);
  }
  return steps;
}

/**
 * Picks the most telling reason first. If COM1 was busy but COM3 opened and got a "no", the text
 * is about speed or commands, not about the busy port. When none opened, one busy port is enough
 * for the second text; otherwise the first port's error is quoted.
 */
function whyNotFound(steps: PortResult[]): string {
  if (steps.some(({ open }) => open)) {
    return 'Табло не ответило ни на одном порту. Скорее всего, у него другая скорость или команды — напишите в поддержку, результат проверки мы уже получили.';
  }
  if (steps.some(({ error }) => isPortBusyError(error ?? ''))) {
    return 'Ни один COM-порт не открылся — его держит другая программа. Закройте старую кассовую программу и попробуйте ещё раз.';
  }
  return `Ни один COM-порт не открылся (${steps[0]?.error || 'без причины'}). Напишите в поддержку.`;
}
