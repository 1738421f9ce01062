/** The card part of a sale is charged before the sale is recorded, and either may fail without the other. */
import type { TerminalRecord, TerminalResult } from '../../../../records/terminal.ts';
import { tenge } from '../../lib/amounts.ts';
import { setText } from '../../lib/dom.ts';
import { askServer, type Reply } from '../../lib/server.ts';
import { _terminalDialog, showToast } from '../pos-core/index.ts';
import { accountHasTerminal, askByHand } from '../pos-payment/index.ts';
import {
  type Charge,
  orphanCharge,
  rememberCharge,
  rememberedCharge,
  stoppedByOrphan,
  takeOrphaned,
} from './charge-memory.ts';
import { type Sale, type SaleAnswer, salePayload } from './records.ts';
import { _showSaleRejectToast, isAnswered } from './refusal.ts';

const PRECHECK_MS = 4000;

/** Answers whether the sale may be recorded now; it then has its `charge`, if a terminal has taken money. */
export async function takeCardPart(sale: Sale, isWithoutServer: boolean): Promise<boolean> {
  if (!(await takeFromCard(sale, isWithoutServer))) return false;
  const { operation_id, cash_amount: amount, charge } = sale;
  const accountId = sale.banks.bank_account_id_left;
  if (charge?.second?.amount === amount && charge.second.accountId === accountId) return true;
  // The charge knows what goes with it, also after a reload, and forgets it when that is to be given back.
  if (!(await askByHand('payment', amount, accountId, charge ? undefined : operation_id))) {
    window._warnTerminalChargedNoSale?.();
    return false;
  }
  if (charge && accountHasTerminal(accountId)) {
    charge.second = { amount, accountId };
    rememberCharge(charge);
  }
  return true;
}

async function takeFromCard(sale: Sale, isWithoutServer: boolean): Promise<boolean> {
  const amount = Math.round(sale.card_amount);
  const accountId = sale.banks.bank_account_id;
  const paid = rememberedCharge();
  if (paid?.operationId === sale.operation_id && paid.amount === amount && paid.accountId === accountId) {
    console.log('[sale] charged already:', paid.operationId, amount, paid.result.transactionId ?? 'by hand');
    sale.charge = paid;
    return true;
  }
  const earlier = takeOrphaned(sale.operation_id, amount, accountId);
  if (earlier && (await isKept(earlier))) {
    rememberCharge(earlier);
    sale.charge = earlier;
    return true;
  }
  const terminal = accountId && amount > 0 ? window.getTerminalForAccount?.(accountId) : null;
  // The line that took the server away may have taken the terminal's answer too: that is settled first.
  if (terminal?.has_token && (!isWithoutServer || window.mayBePaidOnTerminal?.(terminal, amount)))
    return charge(sale, terminal, amount, isWithoutServer);
  if (stoppedByUnusedCharge(sale)) return false;
  if (amount <= 0 || !accountHasTerminal(accountId)) return true;
  if (!isWithoutServer && !(await _precheckCartBeforeTerminal(sale))) return false;
  if (!(await askByHand('payment', amount, accountId))) return false;
  keepCharge(sale, { skipTerminal: true }, terminal?.id);
  return true;
}

function keepCharge(sale: Sale, result: TerminalResult, terminalId = 0): void {
  const amount = Math.round(sale.card_amount);
  const accountId = sale.banks.bank_account_id!;
  sale.charge = { operationId: sale.operation_id, amount, result, terminalId, accountId };
  rememberCharge(sale.charge);
}

/** Asked by every payment that goes to no terminal: the customer may have paid by card already. Says why. */
export function stoppedByUnusedCharge(sale: Sale): boolean {
  orphanCharge();
  window.releaseUnclaimedPayment?.(sale.operation_id);
  return stoppedByOrphan(performance.now(), sale);
}

async function charge(
  sale: Sale,
  terminal: TerminalRecord,
  amount: number,
  isWithoutServer: boolean,
): Promise<boolean> {
  const pressedAt = performance.now();
  setText('paymentPayBtn', 'Проверка...');
  if (!isWithoutServer && !(await _precheckCartBeforeTerminal(sale))) return false;
  setText('paymentPayBtn', 'Оплата...');
  orphanCharge();
  window.releaseUnclaimedPayment?.(sale.operation_id, { terminalId: terminal.id, amount });
  if (stoppedByOrphan(pressedAt, sale)) return false;

  const result = await window.startTerminalPayment!(terminal, amount);
  if (result.retry) showToast('Чтобы повторить оплату, нажмите «ОПЛАТА»', 'warning', 60_000, 'payment');
  if (!result.success && !result.skipTerminal) return false;
  keepCharge(sale, result, terminal.id);
  return true;
}

/** She has tried another way of paying in between, and was told to give the money back. */
function isKept({ amount }: Charge): Promise<boolean> {
  return _terminalDialog(
    `За этот чек терминал уже списал ${tenge(amount)}. Записать чек по этой оплате? Если деньги вы уже вернули, нужна новая.`,
    { okText: 'Да, записать чек', cancelText: 'Нет, новая оплата', stacked: true },
  );
}

/** Only a refusal of the goods stops the charge; what the server can't judge now, the sale itself decides. */
async function _precheckCartBeforeTerminal(sale: Sale): Promise<boolean> {
  const refusal = await refusalOfGoods(sale);
  if (refusal) _showSaleRejectToast(refusal.status, refusal.answer);
  return !refusal;
}

export async function refusalOfGoods(sale: Sale): Promise<Reply<SaleAnswer> | null> {
  const reply = await askServer<SaleAnswer>('/api/pos/sale/precheck', {
    body: { items: salePayload(sale).items },
    timeoutMs: PRECHECK_MS,
  });
  // A proxy's own answer with such a status is no word of the shop's.
  return isAnswered(reply.status, reply.answer) && [400, 403, 409].includes(reply.status) ? reply : null;
}
