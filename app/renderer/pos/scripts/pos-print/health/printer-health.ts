/** Shows the state of the chosen printer, below the list of printers. */
import type { CensusResult, PrinterCensus } from '../../../../../printing/records.ts';
import { errorText } from '../../../../../records/result.ts';
import { makeElement } from '../../../../lib/elements.ts';
import { findById, setShown } from '../../../lib/dom.ts';
import { createLatestTracker } from '../../../lib/latest-tracker.ts';
import { findControl } from '../window/controls.ts';
import { printerVerdict, type Verdict } from './verdict.ts';

const PURGE_TEXT = 'Очистить очередь';

export const printerHealth = {
  /** The last successful answer of the host. */
  census: null as PrinterCensus | null,
  verdict: null as Verdict | null,
  /** Runs after the first press of "Очистить очередь". A second press in this time empties the queue. */
  purgeConfirmTimer: undefined as ReturnType<typeof setTimeout> | undefined,
};

const levelStyles = {
  ok: { lead: '', icon: 'circle-check' },
  warn: { lead: 'Внимание: ', icon: 'triangle-alert' },
  bad: { lead: 'Не напечатает: ', icon: 'circle-x' },
};

const startRefresh = createLatestTracker();

export const printerHelperAvailable = () => Boolean(window.DesktopBridge?.printer?.census);
export const printerPurgeAvailable = () => Boolean(window.DesktopBridge?.printer?.purge);

/** Shows the state of the printer that is chosen now. With `fresh` it asks the host again. */
export async function printerHealthRefresh(fresh = false): Promise<void> {
  if (!printerHelperAvailable()) return setShown('printerHealth', false);
  if (fresh || !printerHealth.census) {
    const isLatest = startRefresh();
    showHealthText('Проверяю принтер…');
    const { success, data, error } = await requestCensus();
    if (!isLatest()) return;
    if (!success || !data) return showHealthText(`Состояние принтера не получено: ${error || 'нет ответа'}`);
    printerHealth.census = data;
  }
  _printerHealthRender(printerVerdict(printerHealth.census, findControl('printerSelect').value));
}

async function requestCensus(): Promise<CensusResult> {
  try {
    return await window.DesktopBridge!.printer!.census!();
  } catch (error) {
    return { success: false, error: errorText(error) };
  }
}

const showHealthText = (text: string) => _printerHealthRender({ level: 'ok', code: '', text, target: null });

function _printerHealthRender(verdict: Verdict): void {
  printerHealth.verdict = verdict;
  const { level, code, text, target } = verdict;
  const { lead, icon } = levelStyles[level];
  setShown('printerHealth', true);
  // An empty `code` means that the printer's state is unknown. Then there must be no green tick.
  findById('printerHealth')!.dataset.level = code ? level : 'unknown';
  findById('printerHealthIcon')!.className = `icon icon-${code ? icon : 'info'}`;
  findById('printerHealthText')!.replaceChildren(makeElement('b', {}, lead), text);
  setShown(
    'printerPurgeBtn',
    printerPurgeAvailable() && Boolean(target?.details && !target.virtual && target.jobs > 0),
  );
  resetPurgeButton();
}

export function resetPurgeButton(): void {
  clearTimeout(printerHealth.purgeConfirmTimer);
  printerHealth.purgeConfirmTimer = undefined;
  Object.assign(findById('printerPurgeBtn')!, { disabled: false, textContent: PURGE_TEXT });
}
