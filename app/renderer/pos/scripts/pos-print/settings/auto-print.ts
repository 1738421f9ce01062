import { dropFocus } from '../../../lib/focus.ts';
import { askServer } from '../../../lib/server.ts';
import { focusSearchInput, showToast } from '../../pos-core/index.ts';
import { _printApplyLocal, _printLocalMode, _printLocalSave, useValues } from './machine.ts';

const said = () => `Автопечать ${printerSettings.auto_print ? 'включена' : 'выключена'}`;

export async function toggleAutoPrint(): Promise<void> {
  // Or the Enter of the next scan would switch it back.
  dropFocus();
  focusSearchInput();
  if (_printLocalMode() === 'legacy') return toggleForShop();
  await _printLocalSave({ auto_print: !printerSettings.auto_print });
  _printApplyLocal();
  showToast(`${said()} (для этой кассы)`, 'success');
}

/** Without the server the choice lasts as long as the page. */
async function toggleForShop(): Promise<void> {
  const wanted = !printerSettings.auto_print;
  const toggle = () => askServer<{ auto_print: boolean }>('/api/pos/toggle-auto-print', { method: 'POST' });
  let reply = isOnline ? await toggle() : null;
  // The browser may have sent it twice by itself, and so switched it back.
  if (reply?.answer.success && Boolean(reply.answer.auto_print) !== wanted) reply = await toggle();
  if (!reply || reply.failure) {
    useValues({ auto_print: !printerSettings.auto_print });
    showToast(`${said()} (локально)`, 'warning');
  } else if (reply.answer.success) {
    useValues({ auto_print: Boolean(reply.answer.auto_print) });
    showToast(said(), 'success');
  } else showToast('Ошибка переключения автопечати', 'error');
}
