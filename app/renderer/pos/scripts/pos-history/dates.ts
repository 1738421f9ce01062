/** The date bar of the online page. The search outlives a change of the day: goods are looked for day after day. */
import { find, setShown, setText } from '../../lib/dom.ts';
import { loadSalesHistory } from './load.ts';
import { _historyFormatDateRu, _historyTodayStr, dayAfter } from './texts.ts';

export function _historyUpdateDateUI(): void {
  if (!find('historyDateText')) return;
  const label = historySelectedDate && _historyFormatDateRu(historySelectedDate);
  setText('historyDateText', label ?? 'Текущая смена');
  setShown('historyShiftBtn', Boolean(label));
  const title = document.querySelector('#historyModalHeaderList .history-modal-title');
  if (title) title.textContent = `История продаж за ${label ?? 'смену'}`;
  const next = find<HTMLButtonElement>('historyDateNextBtn');
  if (next) next.disabled = shownDay() >= _historyTodayStr();
}

const shownDay = () => historySelectedDate ?? _historyTodayStr();

function choose(day: string | null): void {
  historySelectedDate = day;
  historyCurrentPage = 1;
  _historyUpdateDateUI();
  loadSalesHistory(1);
}

export function historyDatePickerOpen(): void {
  const field = find<HTMLInputElement>('historyDateInput');
  if (!field) return;
  // Picking the day that the field holds is no change: with today in it, the whole of today could not be chosen.
  field.value = historySelectedDate ?? '';
  field.max = _historyTodayStr();
  try {
    field.showPicker();
  } catch {
    field.click();
  }
}

export function historyDateSelect(value: string): void {
  if (value) choose(value > _historyTodayStr() ? _historyTodayStr() : value);
}

export function historyDatePrev(): void {
  choose(dayAfter(shownDay(), -1));
}

export function historyDateNext(): void {
  if (shownDay() >= _historyTodayStr()) return;
  const next = dayAfter(shownDay(), 1);
  choose(next < _historyTodayStr() ? next : null);
}

export function historyBackToShift(): void {
  choose(null);
}
