/** The first step: the day on which the supplier must bring the goods. */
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
  else goToSupplierStepIfNew();
}

export function csrCustomDateChanged(): void {
  setDateMode('custom');
  goToSupplierStepIfNew();
}

/** Shows the day of a draft, even if that day is over. An empty text means no date. */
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

/** Only for a new request. In a draft, the cashier may want to change nothing but the date. */
function goToSupplierStepIfNew(): void {
  if (state.step === 1 && state.editingId === null) csrGoToStep(2);
}
