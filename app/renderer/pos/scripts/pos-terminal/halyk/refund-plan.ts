/** Prepares the refund request for a Halyk terminal. Its fields depend on how the customer paid. */
import { isRecord } from '../../../../../records/result.ts';
import type { SaleTerminalFields } from '../../../../../records/terminal.ts';
import {
  _HALYK_CHANNELS,
  _HALYK_NO_RRN,
  _halykAmountEq,
  _halykChannel,
  _halykParseAmount,
  _halykRespAmount,
  asText,
  type HalykAnswer,
} from './answer.ts';

export type PaidSale = Pick<SaleTerminalFields, 'terminal_cheque_data'>;

/**
 * `manual` is the reason why the till can't send this refund. Then the cashier has to make it in the
 * terminal's own menu.
 */
export type HalykRefundPlan = { manual: string } | { data: object };

const RefundMethod = { card: 0, qr: 1, bonuses: 2, facePay: 3, weChat: 4 };

export function _halykRefundRequest(
  amount: number,
  method: string,
  rrn: string,
  sale?: PaidSale,
): HalykRefundPlan {
  const cheque = parseCheque(sale);
  const refundMethod = (_halykChannel(cheque) ?? _HALYK_CHANNELS.find((row) => row.method === method))
    ?.refund;
  if (isRecord(cheque.goCardInfo) || refundMethod === RefundMethod.bonuses)
    return bonusRefundPlan(cheque, amount);
  const commonFields = { amount: String(amount), printFirstReceipt: true };
  if (refundMethod === RefundMethod.facePay) {
    return asText(cheque.ePayId)
      ? { data: { ePayId: asText(cheque.ePayId), method: refundMethod, ...commonFields } }
      : { manual: 'оплата FacePay' };
  }
  if (refundMethod === RefundMethod.weChat) return { manual: 'оплата WeChat Pay' };
  if (!rrn || rrn.startsWith(_HALYK_NO_RRN)) return { manual: 'терминал не передал номер операции (RRN)' };
  // If the method is unknown, the number shows it: only the number of a QR payment has letters.
  return {
    data: {
      tagRRN: rrn,
      method: refundMethod ?? (/[a-z]/i.test(rrn) ? RefundMethod.qr : RefundMethod.card),
      ...commonFields,
    },
  };
}

/**
 * The request for a bonus refund has no amount. So it fits only a payment that was made with bonuses alone
 * and is returned completely.
 */
function bonusRefundPlan(cheque: HalykAnswer, amount: number): HalykRefundPlan {
  const { xlsId, paidFromAccount } = isRecord(cheque.goCardInfo) ? cheque.goCardInfo : ({} as HalykAnswer);
  const fromAccount = _halykParseAmount(paidFromAccount);
  if (asText(xlsId) && fromAccount === 0 && _halykAmountEq(_halykRespAmount(cheque), amount)) {
    return { data: { xlsId: Number(xlsId) || xlsId, method: RefundMethod.bonuses, printFirstReceipt: true } };
  }
  return { manual: fromAccount > 0 ? 'оплата картой вместе с бонусами Halyk' : 'оплата бонусами Halyk' };
}

function parseCheque(sale?: PaidSale): HalykAnswer {
  try {
    const cheque = JSON.parse(sale?.terminal_cheque_data || '{}');
    return isRecord(cheque) ? cheque : {};
  } catch {
    return {};
  }
}
