/** "Эта отложка уже продана". None of its three answers is the usual one, so Enter gives none. */
import { askAdminIfWanted } from '../../lib/admin.ts';
import { tenge } from '../../lib/amounts.ts';
import { find, setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { showWindow } from '../../lib/windows.ts';
import { showToast } from '../pos-core/index.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { deleteEntry } from './delete.ts';
import type { Entry, SoldAs } from './shelf/shelf.ts';

interface Question {
  entry: Entry;
  sale: SoldAs;
  restore(): Promise<void>;
}

let _pendingSoldCtx: Question | null = null;

defineWindow('pendingSoldWarnModal', { close: pendingSoldWarnCancel });

export function openPendingSoldWarnModal(question: Question): void {
  const { receipt_number, time, total_amount } = question.sale;
  const number = receipt_number ? ` №${receipt_number}` : '';
  if (!find('pendingSoldWarnModal')) {
    showToast(`Эта отложка уже продана${number && ` чеком${number}`}. Отложка не восстановлена.`, 'warning');
    return;
  }
  _pendingSoldCtx = question;
  const sum = total_amount ? ` на ${tenge(total_amount)}` : '';
  setText('pendingSoldWarnText', `Её пробили чеком${number}${time ? ` в ${time}` : ''}${sum}.`);
  dropFocus();
  showWindow('pendingSoldWarnModal');
}

export function pendingSoldWarnCancel(): void {
  _pendingSoldCtx = null;
  dropFocus();
  showWindow('pendingSoldWarnModal', false);
}

export async function pendingSoldWarnRestoreAnyway(): Promise<void> {
  const question = _pendingSoldCtx;
  pendingSoldWarnCancel();
  await question?.restore();
}

/** This window is the confirmation. */
export function pendingSoldWarnDelete(): void {
  const entry = _pendingSoldCtx?.entry;
  pendingSoldWarnCancel();
  if (!entry) return;
  askAdminIfWanted('delete_item', { name: 'Отложка (уже продана)' }, (admin) => deleteEntry(entry, admin));
}
