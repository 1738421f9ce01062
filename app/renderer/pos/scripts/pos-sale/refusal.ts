import { isConclusiveAnswer } from '../../../../records/result.ts';
import { showToast } from '../pos-core/index.ts';
import { replaceClosedShift } from '../pos-shifts/index.ts';
import type { SaleAnswer } from './records.ts';

/**
 * Whether the shop itself has spoken. After a gateway's JSON the sale may be recorded; a 500 with a reason is the shop's
 * refusal.
 */
export function isAnsweredByServer(status: number, answer: SaleAnswer): boolean {
  return isConclusiveAnswer(status, answer) || (status <= 500 && Boolean(answer.error || answer.items));
}

/** The server will not sell this receipt: says why, line by line where it can. */
export function _showSaleRejectToast(status: number, answer?: SaleAnswer | null): void {
  showToast(refusalText(status, answer ?? {}), 'error');
  replaceClosedShift('Нажмите «Оплата» ещё раз');
}

export function refusalText(status: number, { code, items, error }: SaleAnswer): string {
  if (status === 409 && code === 'INSUFFICIENT_STOCK' && Array.isArray(items)) {
    const lines = items.map(
      ({ name, available, unit, requested }) =>
        `• ${name}: доступно ${available} ${unit ?? ''}, нужно ${requested}`,
    );
    return ['Недостаточно остатков:', ...lines].join('\n');
  }
  if (status === 403 && code === 'TIME_RESTRICTED' && Array.isArray(items)) {
    const lines = items.map(({ name, reason }) => `• ${name}${reason ? ` (${reason})` : ''}`);
    return ['Сейчас запрещена продажа по времени:', ...lines].join('\n');
  }
  return error || 'Ошибка';
}
