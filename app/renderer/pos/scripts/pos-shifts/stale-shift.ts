/**
 * A shift that has been open for days counts its revenue from an old date. So the till reminds the cashier to
 * close it, but goes on selling.
 */

import { makeElement } from '../../../lib/elements.ts';
import type { CurrentShift } from '../../globals.ts';
import { findById } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { setWindowOpen } from '../../lib/windows.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { findOrCreateReminder, runReminderAction } from './close-reminder.ts';
import { _staleShiftAgeText } from './duration-texts.ts';

const STALE_SHIFT_HOURS = 72;
const REOPEN_SHIFT_TEXT = 'Закройте смену и откройте новую';

/** The window is shown only once after the page has loaded. */
let _staleShiftNoticeShown = false;

defineWindow('staleShiftModal', {});

/** The shift's age in hours if it is too old, otherwise 0. */
function staleHours(shift: CurrentShift | null): number {
  const hours = shift?.opened_hours_ago;
  return !window.isOfflineMode && typeof hours === 'number' && hours >= STALE_SHIFT_HOURS ? hours : 0;
}

export function maybeWarnStaleShift(shift: CurrentShift): void {
  const hours = staleHours(shift);
  if (!hours || _staleShiftNoticeShown) return;
  _staleShiftNoticeShown = true;
  document.body.append(
    makeElement(
      'div',
      { id: 'staleShiftModal', className: 'modal-overlay modal-top' },
      makeElement(
        'div',
        { className: 'modal' },
        makeElement(
          'div',
          { className: 'modal-header' },
          makeElement(
            'div',
            {},
            makeElement('h2', {}, `Смена открыта ${_staleShiftAgeText(hours)}`),
            makeElement('p', { className: 'muted' }, REOPEN_SHIFT_TEXT),
          ),
        ),
        makeElement(
          'div',
          { className: 'modal-body' },
          makeElement(
            'p',
            {},
            'Иначе выручка и остаток в кассе считаются от старой даты, и отчёт по смене будет неверным.',
          ),
          makeElement(
            'p',
            { className: 'muted' },
            'Продавать можно и сейчас — это напоминание, а не блокировка. Пока смена не закрыта, отметка останется в шапке кассы.',
          ),
        ),
        makeElement(
          'div',
          { className: 'modal-footer' },
          noticeButton('staleShiftLater', 'btn', 'Не сейчас', false),
          noticeButton('staleShiftClose', 'btn btn-main', 'Закрыть смену', true),
        ),
      ),
    ),
  );
  setWindowOpen('staleShiftModal');
}

function noticeButton(id: string, className: string, text: string, close: boolean): HTMLElement {
  const onclick = () => {
    setWindowOpen('staleShiftModal', false);
    setTimeout(() => {
      findById('staleShiftModal')?.remove();
      dropFocus();
      if (close) runReminderAction();
    }, 200);
  };
  return makeElement('button', { type: 'button', id, className, onclick }, text);
}

/**
 * The reminder of the fiscal timer also asks the cashier to close the shift, and is more important. So only
 * one of them is shown.
 */
export function renderStaleShiftBadge(fiscalWarns: boolean): void {
  const hours = staleHours(currentShift);
  if (!hours || fiscalWarns) {
    findById('staleShiftBadge')?.remove();
    return;
  }
  const reminder = findOrCreateReminder('staleShiftBadge');
  if (!reminder) return;
  reminder.className = 'pos-stale-shift';
  reminder.title = REOPEN_SHIFT_TEXT;
  reminder.textContent = `⚠ Смена открыта ${_staleShiftAgeText(hours)} — закройте`;
}
