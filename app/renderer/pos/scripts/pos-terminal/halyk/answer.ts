/** Reads the answers of a Halyk terminal. Any field may be missing, or come as text or as a number. */
import type { TerminalResult } from '../../../../../records/terminal.ts';
import type { OperationKind, TerminalAttempt } from '../operation.ts';

export type HalykAnswer = Record<string, unknown>;

export const HALYK_MIN_EXE = '3.1.4';
export const _HALYK_NO_RRN = 'NO-RRN-';
const QR_REFUND_CHANNEL = 8;

/** The ways to pay on a Halyk terminal. `refund` is the number of the method that returns such a payment. */
export const _HALYK_CHANNELS = [
  { channel: 4, method: 'halyk_nfc', label: 'Карта (бесконтактно)', refund: 0 },
  { channel: 5, method: 'halyk_card', label: 'Карта', refund: 0 },
  { channel: 6, method: 'halyk_gocard', label: 'Бонусы Halyk', refund: 2 },
  { channel: 7, method: 'halyk_qr', label: 'Halyk QR', refund: 1 },
  { channel: 9, method: 'halyk_qr_inst', label: 'Halyk QR, рассрочка', refund: 1 },
  { channel: 10, method: 'halyk_facepay', label: 'FacePay', refund: 3 },
  { channel: 11, method: 'halyk_wechat', label: 'WeChat Pay', refund: 4 },
  { channel: 12, method: 'halyk_alipay', label: 'Alipay', refund: 5 },
];

export const asText = (value: unknown) => String(value ?? '').trim();

export const _halykChannel = (d: HalykAnswer) =>
  _HALYK_CHANNELS.find(({ channel }) => channel === Number(d.channel));

export const _halykOk = (d: HalykAnswer) => asText(d.result) === '0';

/**
 * Whether the customer's money may still be blocked after a decline: the bank did not answer, or the terminal
 * took the operation back by itself.
 */
const _halykUncertainDecline = (d: HalykAnswer) =>
  /no response|reversal/i.test(`${asText(d.status)} ${asText(d.msg)}`);

/** Whether the answer proves that money has moved. Only for QR bills, `askQrBill` decides this instead. */
export function _halykPaid(d: HalykAnswer): boolean {
  return _halykOk(d) && !_halykUncertainDecline(d) && /^(success)?$/i.test(asText(d.status));
}

/** Whether the answer leaves the result open. What is neither paid nor uncertain is a clear decline. */
export function _halykUncertain(d: HalykAnswer): boolean {
  return !asText(d.result) || _halykUncertainDecline(d) || (_halykOk(d) && !_halykPaid(d));
}

export function _halykKind(d: HalykAnswer): 'refund' | 'purchase' | '' {
  const receipt = asText(d.receiptInfo);
  if (Number(d.channel) === QR_REFUND_CHANNEL || /refund|reversal|возврат/i.test(receipt)) return 'refund';
  return /purchase|оплата/i.test(receipt) ? 'purchase' : '';
}

const isKindPossible = (d: HalykAnswer, kind: OperationKind) =>
  _halykKind(d) !== (kind === 'refund' ? 'purchase' : 'refund');

/** Reads an amount such as "3.00 тг.", "1 234,50 ₸" or "1,234.5". Returns NaN when there is no amount. */
export function _halykParseAmount(value: unknown): number {
  if (typeof value === 'number') return value;
  const written = asText(value)
    .replace(/[^\d.,]/g, '')
    .replace(/[.,]+$/, '');
  const pieces = written.split(/[.,]/);
  const last = pieces.at(-1)!;
  const hasBoth = written.includes('.') && written.includes(',');
  // Three digits after a single separator are thousands, because tiyn never have three digits.
  const hasPoint = hasBoth || (pieces.length === 2 && last.length !== 3);
  return Number.parseFloat(hasPoint ? `${pieces.slice(0, -1).join('')}.${last}` : pieces.join(''));
}

export const _halykAmountEq = (value: unknown, amount: number) =>
  Math.abs(_halykParseAmount(value) - amount) < 0.005;

export function _halykRespAmount(d: HalykAnswer): unknown {
  return asText(d.amount) ? d.amount : asText(/Amount\D{0,40}(\d[\d .,]*)/i.exec(asText(d.receiptInfo))?.[1]);
}

export const _halykReceiptDate = (receipt: unknown) =>
  asText(/Date and time: *([\d.: ]+)/i.exec(asText(receipt))?.[1]);

/**
 * Equal for two answers about the same operation. It is only a digest, because the till stores it and the
 * receipt text contains card data.
 */
export function _halykFingerprint(d: HalykAnswer): string {
  const whole = [asText(d.tagRRN), asText(d.dateTime), d.result ?? '', d.receiptInfo ?? ''].join('|');
  let digest = 0xcbf29ce484222325n;
  for (const letter of whole)
    digest = BigInt.asUintN(64, (digest ^ BigInt(letter.codePointAt(0)!)) * 0x100000001b3n);
  return digest.toString(36);
}

/**
 * Whether the answer is a success with the same sum, and not clearly a refund instead of a payment or the
 * reverse. If the answer has no number of the operation, there is no better proof.
 */
export function isLikelyMatch(d: HalykAnswer, { operation, amount }: TerminalAttempt): boolean {
  return _halykPaid(d) && isKindPossible(d, operation) && _halykAmountEq(_halykRespAmount(d), amount);
}

/** Whether an answer to this attempt's request is in fact about another operation. */
export function isOfOtherOperation(d: HalykAnswer, attempt: TerminalAttempt): boolean {
  if (attempt.number && asText(d.uniqueId)) return asText(d.uniqueId) !== attempt.number;
  if (!_halykPaid(d)) return false;
  if (asText(d.tagRRN) && _halykFingerprint(d) === attempt.baseline) return true;
  // Payments are not checked for their kind, because the receipt text of a payment may also mention refunds.
  if (attempt.operation === 'refund' && !isKindPossible(d, 'refund')) return true;
  return Math.abs(_halykParseAmount(_halykRespAmount(d)) - attempt.amount) >= 0.005;
}

export function _halykSuccess(d: HalykAnswer, attempt: TerminalAttempt): TerminalResult {
  const processId = attempt.number || asText(d.uniqueId);
  return {
    success: true,
    // Never empty, because the server shows a sale's terminal data only when there is a transaction number.
    transactionId: asText(d.tagRRN) || attempt.refundRrn || `${_HALYK_NO_RRN}${processId || Date.now()}`,
    processId,
    method: _halykChannel(d)?.method ?? (attempt.fallbackMethod || 'halyk'),
    chequeInfo: { terminal_type: 'halyk', ...d },
  };
}

let _halykLastUniqueTime = 0;

/**
 * The number for a new payment: YYJJJHHMMSSX, that is year, day of the year, time and tenths of a second. On
 * one page, no two calls return the same number.
 */
export function _halykUniqueId(): string {
  _halykLastUniqueTime = Math.max(Date.now(), _halykLastUniqueTime + 100);
  const t = new Date(_halykLastUniqueTime);
  const day =
    (Date.UTC(t.getFullYear(), t.getMonth(), t.getDate()) - Date.UTC(t.getFullYear(), 0, 0)) / 86_400_000;
  const padDigits = (part: number, count = 2) => String(part).padStart(count, '0');
  const time = [t.getHours(), t.getMinutes(), t.getSeconds()].map((part) => padDigits(part)).join('');
  return `${padDigits(t.getFullYear() % 100)}${padDigits(day, 3)}${time}${Math.floor(t.getMilliseconds() / 100)}`;
}
