import './state.ts';

export {
  escapeHtml,
  formatDateTime,
  formatNumber,
  formatTime,
  formatWeight,
  isWeightUnit,
} from '../../lib/format.ts';
export { roundAmount } from '../../lib/money.ts';
export {
  calcItemSum,
  fetchWholeWithTimeout,
  fetchWithTimeout,
  focusSearchInput,
  posClientToken,
  showToast,
} from './helpers.ts';
