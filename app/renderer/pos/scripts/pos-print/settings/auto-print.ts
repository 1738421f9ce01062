import { dropFocus } from '../../../lib/focus.ts';
import { askServer } from '../../../lib/server.ts';
import { focusSearchInput, showToast } from '../../pos-core/index.ts';
import { _printApplyLocal, _printLocalMode, _printLocalSave, applyPrintValues } from './till-settings.ts';

const autoPrintText = () => `Автопечать ${printerSettings.auto_print ? 'включена' : 'выключена'}`;

export async function toggleAutoPrint(): Promise<void> {
  // Take the focus from the button. Otherwise the Enter of the next scan would press it again.
  dropFocus();
  focusSearchInput();
  if (_printLocalMode() === 'legacy') return toggleAutoPrintForShop();
  await _printLocalSave({ auto_print: !printerSettings.auto_print });
  _printApplyLocal();
  showToast(`${autoPrintText()} (для этой кассы)`, 'success');
}

/** If the server can't be reached, the choice is lost when the page is loaded again. */
async function toggleAutoPrintForShop(): Promise<void> {
  const isWantedOn = !printerSettings.auto_print;
  const requestToggle = () =>
    askServer<{ auto_print: boolean }>('/api/pos/toggle-auto-print', { method: 'POST' });
  let reply = isOnline ? await requestToggle() : null;
  // The browser may have sent the request twice by itself. Then the second request has undone the change, so
  // send it again.
  if (reply?.answer.success && Boolean(reply.answer.auto_print) !== isWantedOn) reply = await requestToggle();
  if (!reply || reply.failure) {
    applyPrintValues({ auto_print: !printerSettings.auto_print });
    showToast(`${autoPrintText()} (локально)`, 'warning');
  } else if (reply.answer.success) {
    applyPrintValues({ auto_print: Boolean(reply.answer.auto_print) });
    showToast(autoPrintText(), 'success');
  } else showToast('Ошибка переключения автопечати', 'error');
}
