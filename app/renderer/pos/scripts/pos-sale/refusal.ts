import { isConclusiveAnswer } from '../../../../records/result.ts';
import { showToast } from '../pos-core/index.ts';
import { replaceClosedShift } from '../pos-shifts/index.ts';
import type { SaleAnswer } from './records.ts';

/**
 * Whether the answer is from the shop's server itself. An answer from a gateway in between leaves open
 * whether the sale is booked. A 500 with a reason is a refusal by the server.
 */
export function isAnsweredByServer(status: number, answer: SaleAnswer): boolean {
  return isConclusiveAnswer(status, answer) || (status <= 500 && Boolean(answer.error || answer.items));
}

/** Shows why the server does not sell this receipt, product by product if the server names them. */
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
