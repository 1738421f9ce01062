import { isRecord } from '../../../../../records/result.ts';
import type { TerminalRecord } from '../../../../../records/terminal.ts';
import { asText, type HalykAnswer } from './answer.ts';
import { _halykCall } from './call.ts';

export interface QrBill {
  /** The bill's state in capitals. Empty if the terminal does not list the bill, or does not answer. */
  state: string;
  /** The bill can no longer be paid. */
  isDead: boolean;
  /** Only for a paid bill: an answer like the one after a successful purchase. */
  paid?: HalykAnswer;
  error?: string;
}

/** `shown` is the terminal's answer that contained the bill's number. */
export async function askQrBill(
  terminal: TerminalRecord,
  billNumber: string,
  shown: HalykAnswer = {},
): Promise<QrBill> {
  const { d, error } = await _halykCall(terminal, 'getSpecialQR', { billNumber });
  const entries = Array.isArray(d?.qrList) ? d.qrList.filter(isRecord) : [];
  const entry = entries.find((one) => asText(one.billNumber) === billNumber);
  const state = asText(entry?.status).toUpperCase();
  console.log(
    `[terminal] halyk QR bill=${billNumber}`,
    error ? `ERR ${error}` : `status=${state || 'нет в списке'}`,
  );
  const paid = {
    result: '0',
    status: 'Success',
    channel: 7,
    tagRRN: entry?.tagRRN,
    qrStatus: state,
    billNumber,
    msg: 'QR PAID (getSpecialQR)',
  };
  return {
    state,
    error,
    isDead: /^(REVERSED|VOID(ED)?|CANCELL?ED|EXPIRED)$/.test(state),
    ...(state === 'PAID' && { paid: { ...shown, ...paid } }),
  };
}
