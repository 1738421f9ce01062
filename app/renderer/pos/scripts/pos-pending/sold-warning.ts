/** The window "Эта отложка уже продана". Enter does nothing here: the cashier must choose an answer. */
import { askAdminIfRequired } from '../../lib/admin.ts';
import { formatTenge } from '../../lib/amounts.ts';
import { findById, setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { setWindowOpen } from '../../lib/windows.ts';
import { showToast } from '../pos-core/index.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { deleteParkedEntry } from './delete.ts';
import type { LikelySale, ParkedEntry } from './shelf/parked-store.ts';

/**
 * `sale` fills the text of the window, `entry` is the card that gets deleted, and `restore` runs
 * if the cashier insists on restoring.
 */
interface SoldWarning {
  entry: ParkedEntry;
  sale: LikelySale;
  restore(): Promise<void>;
}

/**
 * The question the window is asking, or null while none is open. Both answers read it, and closing
 * the window clears it.
 */
let _pendingSoldCtx: SoldWarning | null = null;

defineWindow('pendingSoldWarnModal', { close: pendingSoldWarnCancel });

export function openPendingSoldWarnModal(question: SoldWarning): void {
  const { receipt_number, time, total_amount } = question.sale;
  // The leading space belongs to the number, so a sale without one leaves no gap: 12 gives "чеком
  // №12", an empty number gives just "чеком".
  const number = receipt_number ? ` №${receipt_number}` : '';
  // Without the window nobody can answer, so the receipt stays parked and no question is stored.
  if (!findById('pendingSoldWarnModal')) {
    showToast(`Эта отложка уже продана${number && ` чеком${number}`}. Отложка не восстановлена.`, 'warning');
    return;
  }
  _pendingSoldCtx = question;
  const sum = total_amount ? ` на ${formatTenge(total_amount)}` : '';
  setText('pendingSoldWarnText', `Её пробили чеком${number}${time ? ` в ${time}` : ''}${sum}.`);
  dropFocus();
  setWindowOpen('pendingSoldWarnModal');
}

export function pendingSoldWarnCancel(): void {
  _pendingSoldCtx = null;
  dropFocus();
  setWindowOpen('pendingSoldWarnModal', false);
}

export async function pendingSoldWarnRestoreAnyway(): Promise<void> {
  // Read before the cancel, which sets the field to null.
  const question = _pendingSoldCtx;
  pendingSoldWarnCancel();
  await question?.restore();
}

/** Doesn't ask the cashier to confirm again, because this window was already the confirmation. */
export function pendingSoldWarnDelete(): void {
  // Taken before the cancel clears it. The administrator check below still applies.
  const entry = _pendingSoldCtx?.entry;
  pendingSoldWarnCancel();
  if (!entry) return;
  askAdminIfRequired('delete_item', { name: 'Отложка (уже продана)' }, (admin) =>
    deleteParkedEntry(entry, admin),
  );
}
