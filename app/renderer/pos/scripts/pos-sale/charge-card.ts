/**
 * Charges the card part of a sale before the sale is recorded. If the sale is then not recorded, the charge
 * is kept for the next try (`unrecorded-charge.ts`).
 */
import type { TerminalRecord, TerminalResult } from '../../../../records/terminal.ts';
import { formatTenge } from '../../lib/amounts.ts';
import { setText } from '../../lib/dom.ts';
import { askServer, type Reply } from '../../lib/server.ts';
import { _terminalDialog, showToast } from '../pos-core/index.ts';
import { accountHasTerminal, confirmDoneByHand } from '../pos-payment/index.ts';
import { unansweredSale } from './kept-sale.ts';
import { type Sale, type SaleAnswer, salePayload } from './records.ts';
import { _showSaleRejectToast, isAnsweredByServer } from './refusal.ts';
import {
  type Charge,
  rememberCharge,
  rememberedCharge,
  stopForOrphanCharge,
  takeOrphanedCharge,
  turnIntoOrphanCharge,
} from './unrecorded-charge.ts';

const PRECHECK_TIMEOUT_MS = 4000;

/** Returns whether the sale may be recorded now. The sale gets its `charge` if a terminal has taken money. */
export async function takeCashlessParts(sale: Sale, isWithoutServer: boolean): Promise<boolean> {
  if (!(await takeCardAmount(sale, isWithoutServer))) return false;
  const { operation_id, cash_amount: amount, charge } = sale;
  const accountId = sale.banks.bank_account_id_left;
  if (charge?.second?.amount === amount && charge.second.accountId === accountId) return true;
  // The left part of a mixed payment may go to a second bank. The till must not ask twice whether it is paid.
  // `charge.second` keeps the answer, even after a reload. Without a `charge`, `confirmDoneByHand` keeps it
  // under the operation id.
  if (!(await confirmDoneByHand('payment', amount, accountId, charge ? undefined : operation_id))) {
    window._warnTerminalChargedNoSale?.();
    return false;
  }
  if (charge && accountHasTerminal(accountId)) {
    charge.second = { amount, accountId };
    rememberCharge(charge);
  }
  return true;
}

async function takeCardAmount(sale: Sale, isWithoutServer: boolean): Promise<boolean> {
  const amount = Math.round(sale.card_amount);
  const accountId = sale.banks.bank_account_id;
  const paid = rememberedCharge();
  if (paid?.operationId === sale.operation_id && paid.amount === amount && paid.accountId === accountId) {
    console.log('[sale] charged already:', paid.operationId, amount, paid.result.transactionId ?? 'by hand');
    sale.charge = paid;
    return true;
  }
  const earlier = takeOrphanedCharge(sale.operation_id, amount, accountId);
  if (earlier && (await askToUseCharge(earlier))) {
    rememberCharge(earlier);
    sale.charge = earlier;
    return true;
  }
  const terminal = accountId && amount > 0 ? window.getTerminalForAccount?.(accountId) : null;
  // Without the server, the till normally uses no terminal. But this customer may already have paid on the
  // terminal, if the answer was lost together with the connection. That must be settled first.
  if (terminal?.has_token && (!isWithoutServer || window.mayBePaidOnTerminal?.(terminal, amount)))
    return chargeOnTerminal(sale, terminal, amount, isWithoutServer);
  if (stopForUnusedCharge(sale)) return false;
  const isByHand = amount > 0 && accountHasTerminal(accountId);
  // After an unanswered try, the server may already have sold these goods. Then this check could refuse them,
  // but the sale itself succeeds, because the server recognises it.
  const mustCheckGoods =
    isByHand || (!unansweredSale() && accountHasTerminal(sale.banks.bank_account_id_left));
  if (mustCheckGoods && !isWithoutServer && !(await _precheckCartBeforeTerminal(sale))) return false;
  if (!isByHand) return true;
  if (!(await confirmDoneByHand('payment', amount, accountId))) return false;
  attachCharge(sale, { skipTerminal: true }, terminal?.id);
  return true;
}

function attachCharge(sale: Sale, result: TerminalResult, terminalId = 0): void {
  const amount = Math.round(sale.card_amount);
  const accountId = sale.banks.bank_account_id!;
  sale.charge = { operationId: sale.operation_id, amount, result, terminalId, accountId };
  rememberCharge(sale.charge);
}

/**
 * Called by every payment that goes to no terminal. Stops the payment if the customer may already have paid
 * by card, and shows the reason.
 */
export function stopForUnusedCharge(sale: Sale): boolean {
  turnIntoOrphanCharge();
  window.releaseUnclaimedPayment?.(sale.operation_id);
  return stopForOrphanCharge(performance.now(), sale);
}

async function chargeOnTerminal(
  sale: Sale,
  terminal: TerminalRecord,
  amount: number,
  isWithoutServer: boolean,
): Promise<boolean> {
  const pressedAt = performance.now();
  setText('paymentPayBtn', 'Проверка...');
  if (!isWithoutServer && !(await _precheckCartBeforeTerminal(sale))) return false;
  setText('paymentPayBtn', 'Оплата...');
  turnIntoOrphanCharge();
  window.releaseUnclaimedPayment?.(sale.operation_id, { terminalId: terminal.id, amount });
  if (stopForOrphanCharge(pressedAt, sale)) return false;

  const result = await window.startTerminalPayment!(terminal, amount);
  if (result.retry) showToast('Чтобы повторить оплату, нажмите «ОПЛАТА»', 'warning', 60_000, 'payment');
  if (!result.success && !result.skipTerminal) return false;
  attachCharge(sale, result, terminal.id);
  return true;
}

/** The cashier has tried another way of paying since this charge, and was told to return the money. */
function askToUseCharge({ amount }: Charge): Promise<boolean> {
  return _terminalDialog(
    `За этот чек терминал уже списал ${formatTenge(amount)}. Записать чек по этой оплате? Если деньги вы уже вернули, нужна новая.`,
    { okText: 'Да, записать чек', cancelText: 'Нет, новая оплата', stacked: true },
  );
}

/**
 * Asks the server before the charge whether it will sell these goods. Only a refusal stops the charge. Other
 * problems show when the sale itself is sent.
 */
async function _precheckCartBeforeTerminal(sale: Sale): Promise<boolean> {
  const refusal = await findGoodsRefusal(sale);
  if (!refusal) return true;
  // The server may refuse the bonuses. Then the member's new balance must replace the old one.
  window.loyaltyOnSaleResponse?.(refusal.answer);
  _showSaleRejectToast(refusal.status, refusal.answer);
  return false;
}

export async function findGoodsRefusal(sale: Sale): Promise<Reply<SaleAnswer> | null> {
  const reply = await askServer<SaleAnswer>('/api/pos/sale/precheck', {
    body: { items: salePayload(sale).items },
    timeoutMs: PRECHECK_TIMEOUT_MS,
  });
  // A proxy may answer with the same status. That is no refusal by the shop's server.
  return isAnsweredByServer(reply.status, reply.answer) && [400, 403, 409].includes(reply.status)
    ? reply
    : null;
}
