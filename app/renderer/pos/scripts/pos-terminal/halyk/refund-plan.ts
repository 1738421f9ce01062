/** A Halyk terminal finds the payment to give back by data that depend on how the customer paid. */
import { isRecord } from '../../../../../records/result.ts';
import type { SaleTerminalFields } from '../../../../../records/terminal.ts';
import {
  _HALYK_CHANNELS,
  _HALYK_NO_RRN,
  _halykAmountEq,
  _halykChannel,
  _halykParseAmount,
  _halykRespAmount,
  type HalykAnswer,
  text,
} from './answer.ts';

export type PaidSale = Pick<SaleTerminalFields, 'terminal_cheque_data'>;

/** `manual` is the reason why only the terminal's own menu can do it. */
export type HalykRefundPlan = { manual: string } | { data: object };

const Method = { card: 0, qr: 1, bonuses: 2, facePay: 3, weChat: 4 };

export function _halykRefundRequest(
  amount: number,
  method: string,
  rrn: string,
  sale?: PaidSale,
): HalykRefundPlan {
  const cheque = chequeOf(sale);
  const way = (_halykChannel(cheque) ?? _HALYK_CHANNELS.find((row) => row.method === method))?.refund;
  if (isRecord(cheque.goCardInfo) || way === Method.bonuses) return bonusPlan(cheque, amount);
  const rest = { amount: String(amount), printFirstReceipt: true };
  if (way === Method.facePay) {
    return text(cheque.ePayId)
      ? { data: { ePayId: text(cheque.ePayId), method: way, ...rest } }
      : { manual: 'оплата FacePay' };
  }
  if (way === Method.weChat) return { manual: 'оплата WeChat Pay' };
  if (!rrn || rrn.startsWith(_HALYK_NO_RRN)) return { manual: 'терминал не передал номер операции (RRN)' };
  // Only the number of a QR payment has letters.
  return { data: { tagRRN: rrn, method: way ?? (/[a-z]/i.test(rrn) ? Method.qr : Method.card), ...rest } };
}

/** The request has no amount, so it suits only a payment by bonuses alone that is given back whole. */
function bonusPlan(cheque: HalykAnswer, amount: number): HalykRefundPlan {
  const { xlsId, paidFromAccount } = isRecord(cheque.goCardInfo) ? cheque.goCardInfo : ({} as HalykAnswer);
  const fromAccount = _halykParseAmount(paidFromAccount);
  if (text(xlsId) && fromAccount === 0 && _halykAmountEq(_halykRespAmount(cheque), amount)) {
    return { data: { xlsId: Number(xlsId) || xlsId, method: Method.bonuses, printFirstReceipt: true } };
  }
  return { manual: fromAccount > 0 ? 'оплата картой вместе с бонусами Halyk' : 'оплата бонусами Halyk' };
}

function chequeOf(sale?: PaidSale): HalykAnswer {
  try {
    const cheque = JSON.parse(sale?.terminal_cheque_data || '{}');
    return isRecord(cheque) ? cheque : {};
  } catch {
    return {};
  }
}
