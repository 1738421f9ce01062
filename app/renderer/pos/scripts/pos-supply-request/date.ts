/** The first step: by when the goods are to be brought. */
import { find, setShown, setText } from '../../lib/dom.ts';
import { fieldText, setFieldText } from '../../lib/fields.ts';
import { markActive } from '../../lib/parts.ts';
import { drawFrame } from './frame.ts';
import { _resolveDateISO, _todayLocalISO, _tomorrowLocalISO, type DateMode, state } from './state.ts';
import { csrGoToStep } from './steps.ts';
import { _formatDateLabel } from './texts.ts';

const FIELD = 'csrCustomDate';
const hints = { today: 'Привезти сегодня —', tomorrow: 'Привезти завтра —', custom: 'Привезти' };

export function csrSelectDate(mode: DateMode): void {
  if (mode === 'custom' && !fieldText(FIELD)) setFieldText(FIELD, _tomorrowLocalISO());
  setMode(mode);
  if (mode === 'custom') find(FIELD)?.focus();
  else goOn();
}

export function csrCustomDateChanged(): void {
  setMode('custom');
  goOn();
}

/** The day of a draft, also one that has passed; empty for no date at all. */
export function setDate(day: string): void {
  const mode = day === _todayLocalISO() ? 'today' : day === _tomorrowLocalISO() ? 'tomorrow' : 'custom';
  setFieldText(FIELD, mode === 'custom' ? day : '');
  setMode(day ? mode : null);
}

function setMode(mode: DateMode | null): void {
  state.selectedDate = mode;
  state.customDateStr = mode === 'custom' ? fieldText(FIELD) : '';
  markActive('.csr-date-chip', (chip) => chip.dataset.csrDate === mode);
  setShown(FIELD, mode === 'custom');
  find(FIELD)?.setAttribute('min', _todayLocalISO());
  const day = _formatDateLabel(_resolveDateISO());
  setText('csrDateHint', mode && day ? `${hints[mode]} ${day}` : '');
  drawFrame();
}

/** For a new request the choice itself is the step; whoever changes a draft may want only this. */
function goOn(): void {
  if (state.step === 1 && state.editingId === null) csrGoToStep(2);
}
