/**
 * Deletes old jobs from a printer's queue, because the system never does. The cashier
 * confirms by a second press.
 */
import type { PurgeResult } from '../../../../../printing/records.ts';
import { errorText } from '../../../../../records/result.ts';
import { findById } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { showToast } from '../../pos-core/index.ts';
import { isSecondTouch } from '../../pos-keys/index.ts';
import {
  printerHealth,
  printerHealthRefresh,
  printerPurgeAvailable,
  resetPurgeButton,
} from './printer-health.ts';

/**
 * The first press stays valid for this long. When the time runs out, the button gets its usual
 * text back and the next press counts as a first one.
 */
const CONFIRM_MS = 5000;

export async function printerPurgeClick(click?: MouseEvent): Promise<void> {
  const button = findById<HTMLButtonElement>('printerPurgeBtn');
  // The target comes from the verdict on the screen, so the queue that is emptied belongs to the
  // printer the cashier reads about. It is null while the state is being checked, and then a press
  // does nothing.
  const target = printerHealth.verdict?.target;
  if (!button || !target || !printerPurgeAvailable() || isSecondTouch(click)) return;
  // Take the focus from the button. Otherwise the Enter of a scan could be the second press.
  dropFocus();
  // A timer that is `undefined` means that no first press is pending. `resetPurgeButton` restores
  // this value both after a timeout and after a confirmed press.
  if (printerHealth.purgeConfirmTimer === undefined) {
    printerHealth.purgeConfirmTimer = setTimeout(resetPurgeButton, CONFIRM_MS);
    button.textContent = `Удалить ${target.jobs} шт.? Нажмите ещё раз`;
    return;
  }
  // The reset must come first. It stops the timer, which could otherwise enable the button during
  // the deletion, and it also sets `disabled` to false, so it would undo the next line.
  resetPurgeButton();
  Object.assign(button, { disabled: true, textContent: 'Удаляю…' });
  try {
    showPurgeResult(await window.DesktopBridge!.printer!.purge!({ printerName: target.name }));
  } catch (error) {
    showToast(`Не удалось очистить очередь: ${errorText(error)}`, 'error');
  }
  // This also runs after a failure, because some jobs may be gone by then. Drawing the new state
  // makes the button usable again.
  await printerHealthRefresh(true);
}

function showPurgeResult({ success, deleted = 0, failed = 0, skipped = 0, error }: PurgeResult): void {
  if (success) {
    // With 3 deleted and 1 skipped, the text ends in "удалено заданий — 3, свежих не трогали — 1".
    const done = `Очередь очищена: удалено заданий — ${deleted}${skipped ? `, свежих не трогали — ${skipped}` : ''}`;
    showToast(deleted ? done : 'Удалять нечего: в очереди только свежие задания', 'success', 5000);
    return;
  }
  const why =
    (error ? ` (${error})` : '') +
    (failed ? '. Задания другого пользователя Windows удаляет только администратор' : '');
  showToast(`Очередь очищена не полностью: удалено ${deleted}, не удалось ${failed}${why}`, 'error', 9000);
}
