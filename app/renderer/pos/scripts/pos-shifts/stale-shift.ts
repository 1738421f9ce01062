/** A shift that was never closed counts its takings from an old date: the till reminds, but sells on. */

import { make } from '../../../lib/elements.ts';
import type { CurrentShift } from '../../globals.ts';
import { find } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { showWindow } from '../../lib/windows.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { badge, followReminder } from './badge.ts';
import { _staleShiftAgeText } from './texts.ts';

const STALE_SHIFT_HOURS = 72;
const WHAT_TO_DO = 'Закройте смену и откройте новую';

/** Once a page. */
let _staleShiftNoticeShown = false;

defineWindow('staleShiftModal', {});

/** The age in hours when it is too high, else 0. */
function staleHours(shift: CurrentShift | null): number {
  const hours = shift?.opened_hours_ago;
  return !window.isOfflineMode && typeof hours === 'number' && hours >= STALE_SHIFT_HOURS ? hours : 0;
}

export function maybeWarnStaleShift(shift: CurrentShift): void {
  const hours = staleHours(shift);
  if (!hours || _staleShiftNoticeShown) return;
  _staleShiftNoticeShown = true;
  document.body.append(
    make(
      'div',
      { id: 'staleShiftModal', className: 'modal-overlay modal-top' },
      make(
        'div',
        { className: 'modal' },
        make(
          'div',
          { className: 'modal-header' },
          make(
            'div',
            {},
            make('h2', {}, `Смена открыта ${_staleShiftAgeText(hours)}`),
            make('p', { className: 'muted' }, WHAT_TO_DO),
          ),
        ),
        make(
          'div',
          { className: 'modal-body' },
          make(
            'p',
            {},
            'Иначе выручка и остаток в кассе считаются от старой даты, и отчёт по смене будет неверным.',
          ),
          make(
            'p',
            { className: 'muted' },
            'Продавать можно и сейчас — это напоминание, а не блокировка. Пока смена не закрыта, отметка останется в шапке кассы.',
          ),
        ),
        make(
          'div',
          { className: 'modal-footer' },
          answer('staleShiftLater', 'btn', 'Не сейчас', false),
          answer('staleShiftClose', 'btn btn-main', 'Закрыть смену', true),
        ),
      ),
    ),
  );
  showWindow('staleShiftModal');
}

function answer(id: string, className: string, text: string, close: boolean): HTMLElement {
  const onclick = () => {
    showWindow('staleShiftModal', false);
    setTimeout(() => {
      find('staleShiftModal')?.remove();
      dropFocus();
      if (close) followReminder();
    }, 200);
  };
  return make('button', { type: 'button', id, className, onclick }, text);
}

/** A lapsed fiscal shift matters more, and asks for the same. */
export function renderStaleShiftBadge(fiscalWarns: boolean): void {
  const hours = staleHours(currentShift);
  if (!hours || fiscalWarns) {
    find('staleShiftBadge')?.remove();
    return;
  }
  const mark = badge('staleShiftBadge');
  if (!mark) return;
  mark.className = 'pos-stale-shift';
  mark.title = WHAT_TO_DO;
  mark.textContent = `⚠ Смена открыта ${_staleShiftAgeText(hours)} — закройте`;
}
