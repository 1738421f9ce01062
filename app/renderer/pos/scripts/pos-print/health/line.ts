/** The verdict under the window's list of printers. */
import type { CensusResult, PrinterCensus } from '../../../../../printing/records.ts';
import { errorText } from '../../../../../records/result.ts';
import { make } from '../../../../lib/elements.ts';
import { find, setShown } from '../../../lib/dom.ts';
import { latestOnly } from '../../../lib/latest.ts';
import { control } from '../window/controls.ts';
import { printerVerdict, type Verdict } from './verdict.ts';

const PURGE = 'Очистить очередь';

export const health = {
  /** The last good answer of the host. */
  census: null as PrinterCensus | null,
  verdict: null as Verdict | null,
  /** Runs while a second press would empty the queue of the printer on show. */
  armed: undefined as ReturnType<typeof setTimeout> | undefined,
};

const looks = {
  ok: { lead: '', icon: 'circle-check' },
  warn: { lead: 'Внимание: ', icon: 'triangle-alert' },
  bad: { lead: 'Не напечатает: ', icon: 'circle-x' },
};

const ask = latestOnly();

export const printerHelperAvailable = () => Boolean(window.DesktopBridge?.printer?.census);
export const printerPurgeAvailable = () => Boolean(window.DesktopBridge?.printer?.purge);

/** `fresh` asks the host again; else the last census is judged for the printer that is chosen now. */
export async function printerHealthRefresh(fresh = false): Promise<void> {
  if (!printerHelperAvailable()) return setShown('printerHealth', false);
  if (fresh || !health.census) {
    const isLatest = ask();
    say('Проверяю принтер…');
    const { success, data, error } = await takeCensus();
    if (!isLatest()) return;
    if (!success || !data) return say(`Состояние принтера не получено: ${error || 'нет ответа'}`);
    health.census = data;
  }
  _printerHealthRender(printerVerdict(health.census, control('printerSelect').value));
}

async function takeCensus(): Promise<CensusResult> {
  try {
    return await window.DesktopBridge!.printer!.census!();
  } catch (error) {
    return { success: false, error: errorText(error) };
  }
}

const say = (text: string) => _printerHealthRender({ level: 'ok', code: '', text, target: null });

function _printerHealthRender(verdict: Verdict): void {
  health.verdict = verdict;
  const { level, code, text, target } = verdict;
  const { lead, icon } = looks[level];
  setShown('printerHealth', true);
  // What is no verdict yet gets no green tick.
  find('printerHealth')!.dataset.level = code ? level : 'unknown';
  find('printerHealthIcon')!.className = `icon icon-${code ? icon : 'info'}`;
  find('printerHealthText')!.replaceChildren(make('b', {}, lead), text);
  setShown(
    'printerPurgeBtn',
    printerPurgeAvailable() && Boolean(target?.details && !target.virtual && target.jobs > 0),
  );
  disarmPurge();
}

export function disarmPurge(): void {
  clearTimeout(health.armed);
  health.armed = undefined;
  Object.assign(find('printerPurgeBtn')!, { disabled: false, textContent: PURGE });
}
