/** The first step: by when the goods are to be brought. */
import { findById, setShown, setText } from '../../lib/dom.ts';
import { fieldText, setFieldText } from '../../lib/fields.ts';
import { markActive } from '../../lib/small-elements.ts';
import { _resolveDateISO, _todayLocalISO, _tomorrowLocalISO, type DateMode, state } from './state.ts';
import { csrGoToStep } from './steps.ts';
import { _formatDateLabel } from './texts.ts';
import { drawWizardFrame } from './wizard-frame.ts';

const DATE_FIELD = 'csrCustomDate';
const dateHints = { today: 'Привезти сегодня —', tomorrow: 'Привезти завтра —', custom: 'Привезти' };

export function csrSelectDate(mode: DateMode): void {
  if (mode === 'custom' && !fieldText(DATE_FIELD)) setFieldText(DATE_FIELD, _tomorrowLocalISO());
  setDateMode(mode);
  if (mode === 'custom') findById(DATE_FIELD)?.focus();
  else goToSupplierStep();
}

export function csrCustomDateChanged(): void {
  setDateMode('custom');
  goToSupplierStep();
}

/** The day of a draft, also one that has passed; empty for no date at all. */
export function setRequestDate(day: string): void {
  const mode = day === _todayLocalISO() ? 'today' : day === _tomorrowLocalISO() ? 'tomorrow' : 'custom';
  setFieldText(DATE_FIELD, mode === 'custom' ? day : '');
  setDateMode(day ? mode : null);
}

function setDateMode(mode: DateMode | null): void {
  state.selectedDate = mode;
  state.customDateStr = mode === 'custom' ? fieldText(DATE_FIELD) : '';
  markActive('.csr-date-chip', (chip) => chip.dataset.csrDate === mode);
  setShown(DATE_FIELD, mode === 'custom');
  findById(DATE_FIELD)?.setAttribute('min', _todayLocalISO());
  const day = _formatDateLabel(_resolveDateISO());
  setText('csrDateHint', mode && day ? `${dateHints[mode]} ${day}` : '');
  drawWizardFrame();
}

/** For a new request the choice itself is the step; whoever changes a draft may want only this. */
function goToSupplierStep(): void {
  if (state.step === 1 && state.editingId === null) csrGoToStep(2);
}
