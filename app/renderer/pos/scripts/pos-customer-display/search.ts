/** The display can't answer, so the search lights each port in turn and asks the cashier what she sees. */
import type { DisplayAnswer, DisplayConfig } from '../../../../devices/display/records.ts';
import { isSamePort, saysBusy } from '../../../../devices/records.ts';
import { errorText } from '../../../../records/result.ts';
import type { Tone } from '../../lib/state-line.ts';
import { say, showSearch, showSettings, work } from './controls.ts';
import {
  type Display,
  display,
  errTail,
  friendlyError,
  NO_DRIVER,
  PROBE_MAX_PORTS,
  portsOfOthers,
  realPorts,
} from './host.ts';
import { trackDisplay } from './telemetry.ts';

type Step = { port: string; open: boolean; error?: string; answer?: 'yes' | 'no' };

let isCancelled = false;
let resume: ((isLit?: boolean) => void) | undefined;

const refusal = (error: unknown): DisplayAnswer => ({ ok: false, error: errorText(error) });

export function answerCustomerDisplayProbe(isLit: boolean): void {
  resume?.(isLit);
}

/** A test under way finishes first; then the search itself puts the old settings back. */
export function cancelCustomerDisplayProbe(): void {
  isCancelled = true;
  resume?.();
}

export async function startCustomerDisplayProbe(): Promise<void> {
  const host = display();
  if (!host || work.isBusy || work.isSearching) return;
  work.isSearching = true;
  isCancelled = false;
  say('');
  showSearch('Ищу порты…');
  try {
    say(...(await search(host)));
  } catch (error) {
    say(`Ошибка: ${errorText(error)}`, 'error');
  }
  work.isSearching = false;
  showSearch();
}

async function search(host: Display): Promise<[string, Tone]> {
  const ports = await realPorts(host);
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
  const skipped = await portsOfOthers();
  const candidates = ports
    .map(({ path }) => path)
    .filter((path) => !Object.values(skipped).some((taken) => isSamePort(taken, path)))
    .slice(0, PROBE_MAX_PORTS);
  if (candidates.length === 0) {
    trackDisplay('probe', { result: 'no_ports', ...skipped });
    return ['Кроме портов сканера и принтера, COM-портов в системе нет. Напишите в поддержку.', 'error'];
  }
  const before = await host.getConfig().catch(() => undefined);
  if (!before) return ['Не удалось прочитать настройки дисплея. Перезапустите кассу.', 'error'];

  const steps = await tryPorts(host, candidates);
  const found = steps.find(({ answer }) => answer === 'yes')?.port;
  const settings: DisplayConfig = found ? { enabled: true, port: found } : before;
  const saved = await host.saveConfig(settings).catch(refusal);
  const saveError = saved.ok === false ? friendlyError(saved) : '';
  showSettings(settings, ports);
  trackDisplay('probe', {
    result: found ? 'found' : isCancelled ? 'cancelled' : 'not_found',
    found_port: found ?? '',
    orig_port: before.port,
    orig_enabled: before.enabled,
    steps,
    ...skipped,
    save_error: saveError.slice(0, 120),
  });
  if (found && saveError) return [`Табло на ${found}, но сохранить не вышло: ${saveError}`, 'error'];
  if (found) return [`Дисплей найден на ${found} и сохранён`, 'success'];
  if (saveError) return [`Прежние настройки вернуть не удалось: ${saveError}. Перезапустите кассу.`, 'error'];
  return isCancelled ? ['Поиск остановлен, настройки прежние', 'neutral'] : [whyNotFound(steps), 'error'];
}

async function tryPorts(host: Display, candidates: string[]): Promise<Step[]> {
  const steps: Step[] = [];
  for (const [at, port] of candidates.entries()) {
    if (isCancelled) break;
    showSearch(`Проверяю ${port} (${at + 1} из ${candidates.length})…`);
    const tested = await host.test({ port }).catch(refusal);
    if (isCancelled) break;
    if (!tested.ok) {
      steps.push({ port, open: false, error: errTail(tested.error) });
      continue;
    }
    showSearch(`${port}: на табло горит «12345.00»?`, true);
    const isLit = await new Promise<boolean | undefined>((resolve) => {
      resume = resolve;
    });
    resume = undefined;
    if (isLit === undefined) break;
    steps.push({ port, open: true, answer: isLit ? 'yes' : 'no' });
    if (isLit) break;
    await host.clear().catch(refusal);
  }
  return steps;
}

function whyNotFound(steps: Step[]): string {
  if (steps.some(({ open }) => open)) {
    return 'Табло не ответило ни на одном порту. Скорее всего, у него другая скорость или команды — напишите в поддержку, результат проверки мы уже получили.';
  }
  if (steps.some(({ error }) => saysBusy(error ?? ''))) {
    return 'Ни один COM-порт не открылся — его держит другая программа. Закройте старую кассовую программу и попробуйте ещё раз.';
  }
  return `Ни один COM-порт не открылся (${steps[0]?.error || 'без причины'}). Напишите в поддержку.`;
}
