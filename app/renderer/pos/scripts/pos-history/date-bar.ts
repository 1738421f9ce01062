/**
 * The date bar of the online page. The text in the search field stays when the day changes, because cashiers
 * often look for the same goods on several days.
 */
import { findById, setShown, setText } from '../../lib/dom.ts';
import { loadSalesHistory } from './load-list.ts';
import { _historyFormatDateRu, _historyTodayStr, dayAfter } from './texts.ts';

export function _historyUpdateDateUI(): void {
  if (!findById('historyDateText')) return;
  const label = historySelectedDate && _historyFormatDateRu(historySelectedDate);
  setText('historyDateText', label ?? 'Текущая смена');
  setShown('historyShiftBtn', Boolean(label));
  const title = document.querySelector('#historyModalHeaderList .history-modal-title');
  if (title) title.textContent = `История продаж за ${label ?? 'смену'}`;
  const nextButton = findById<HTMLButtonElement>('historyDateNextBtn');
  if (nextButton) nextButton.disabled = shownDay() >= _historyTodayStr();
}

const shownDay = () => historySelectedDate ?? _historyTodayStr();

function chooseDay(day: string | null): void {
  historySelectedDate = day;
  historyCurrentPage = 1;
  _historyUpdateDateUI();
  loadSalesHistory(1);
}

export function historyDatePickerOpen(): void {
  const field = findById<HTMLInputElement>('historyDateInput');
  if (!field) return;
  // For the current shift the field is empty. The browser reports only a changed day: if the field contained
  // today, the cashier could not choose today.
  field.value = historySelectedDate ?? '';
  field.max = _historyTodayStr();
  try {
    field.showPicker();
  } catch {
    field.click();
  }
}

export function historyDateSelect(value: string): void {
  if (value) chooseDay(value > _historyTodayStr() ? _historyTodayStr() : value);
}

export function historyDatePrev(): void {
  chooseDay(dayAfter(shownDay(), -1));
}

export function historyDateNext(): void {
  if (shownDay() >= _historyTodayStr()) return;
  const nextDay = dayAfter(shownDay(), 1);
  chooseDay(nextDay < _historyTodayStr() ? nextDay : null);
}

export function historyBackToShift(): void {
  chooseDay(null);
}
