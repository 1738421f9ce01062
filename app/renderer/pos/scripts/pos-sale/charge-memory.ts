/**
 * Money that a card terminal has taken and no recorded sale has used yet. It pays for the very same receipt at the
 * next press. Once that receipt is gone it is an orphan, which stops the next payment until the cashier has been told.
 */
import type { TerminalResult } from '../../../../records/terminal.ts';
import { tenge } from '../../lib/amounts.ts';
import { terminalNotes } from '../../lib/terminal-notes.ts';
import { endToasts, showToast } from '../pos-core/index.ts';
import { bankOf } from '../pos-payment/index.ts';

export interface Charge {
  operationId: string;
  amount: number;
  /** A success, or the cashier's word that the customer has paid on the terminal. */
  result: TerminalResult;
  terminalId: number;
  accountId: number;
  /** What the cashier has taken for the same sale at its second bank. */
  second?: { amount: number; accountId?: number };
}

interface Orphan {
  amount: number;
  operationId?: string;
  accountId?: number;
  warnedAt?: number;
  /** When she first wanted to put its receipt aside. */
  heldAt?: number;
}

/** A press sooner than this is the second half of a double tap. */
const READING_MS = 2000;
/** It says that a customer may have paid twice: a cashier who pressed on in haste can still read it. */
const ORPHAN_WARNING_MS = 8000;

let _terminalPaidFor: Charge | null = null;
let _terminalOrphans: Orphan[] = [];
/** The latest of them whole: its receipt may be paid as before after all. */
let orphaned: Charge | null = null;
/** The sale that is being sent keeps its charge itself, also for a page that shares no storage with this one. */
let isWithSale = false;

// A reload ends every receipt, so whatever the page before has noted is an orphan.
const keepNotes = terminalNotes<Orphan>('charges', (noted) => {
  const isResumed = ({ operationId }: Orphan) => operationId && operationId === _terminalPaidFor?.operationId;
  _terminalOrphans.unshift(...noted.filter((orphan) => !isResumed(orphan)));
});

/** Each bank gives back its own part. */
const partsOf = ({ amount, accountId, second, operationId }: Charge): Orphan[] =>
  [
    { amount, accountId },
    { amount: 0, ...second },
  ]
    .filter((part) => part.amount)
    .map((part) => ({ ...part, operationId }));

function note(): void {
  const charges = [
    ..._terminalOrphans,
    ...(_terminalPaidFor && !isWithSale ? partsOf(_terminalPaidFor) : []),
  ];
  keepNotes(charges.map(({ amount, operationId, accountId }) => ({ amount, operationId, accountId })));
}

export function rememberedCharge(): Charge | null {
  return _terminalPaidFor;
}

export function rememberCharge(charge: Charge): void {
  _terminalPaidFor = charge;
  dropOrphanOf(charge);
}

/** Its sale is there after all, or under way again. */
export function dropOrphanOf(charge: Pick<Charge, 'operationId'>): void {
  _terminalOrphans = _terminalOrphans.filter(({ operationId }) => operationId !== charge.operationId);
  note();
}

export function chargeTravels(withSale: boolean): void {
  isWithSale = withSale;
  if (_terminalPaidFor) note();
}

export function chargeRecorded(): void {
  if (!_terminalPaidFor) return;
  _terminalPaidFor = null;
  note();
}

/** The receipt has changed, or is paid in another way. */
export function orphanCharge(charge = _terminalPaidFor): void {
  if (!charge) return;
  orphaned = charge;
  _terminalPaidFor = null;
  for (const part of partsOf(charge)) addOrphanCharge(part);
}

/** Of this very payment, once: she may have given the money back since, as the warning told her. */
export function takeOrphaned(operationId: string, amount: number, accountId?: number): Charge | null {
  const isSame =
    orphaned?.operationId === operationId && orphaned.amount === amount && orphaned.accountId === accountId;
  if (!isSame) return null;
  const charge = orphaned;
  orphaned = null;
  // She may keep the money after all.
  endToasts('charge');
  return charge;
}

/** Its receipt is over, and the next one may be put aside. */
export function endCharge(): void {
  const parts = _terminalPaidFor ? partsOf(_terminalPaidFor) : [];
  orphanCharge();
  orphaned = null;
  // He still stands here: the next payment would tell of it too late.
  if (parts.length > 0) {
    const text = `Терминал уже списал деньги за этот чек. Верните покупателю ${parts.map(where).join(' и ')}`;
    warn(text, 15_000, ORPHAN_WARNING_MS);
  }
}

export function addOrphanCharge(orphan: Orphan): void {
  _terminalOrphans.push(orphan);
  note();
}

/** Its receipt is there again, and nobody has been told to give the money back. */
export function reclaimCharge(charge?: Charge): void {
  const orphan = _terminalOrphans.find(({ operationId }) => operationId === charge?.operationId);
  if (charge && orphan && orphan.warnedAt === undefined) rememberCharge(charge);
}

/**
 * Warns of the oldest orphan, and lets a later press pass. A `sale` whose whole sum it has paid can still be recorded by
 * it. Who is at its bank already has changed the sum, and would only press on and charge the card again.
 */
export function stoppedByOrphan(
  pressedAt: number,
  sale?: { operation_id: string; total: number; banks: { bank_account_id?: number } },
): boolean {
  const isRead = ({ warnedAt }: Orphan) => warnedAt !== undefined && pressedAt - warnedAt >= READING_MS;
  if (_terminalOrphans.some(isRead)) {
    _terminalOrphans = _terminalOrphans.filter((orphan) => !isRead(orphan));
    note();
  }
  const [orphan] = _terminalOrphans;
  if (!orphan) return false;
  const isOwn = sale && orphan.operationId === sale.operation_id && orphan.amount === Math.round(sale.total);
  const advice =
    isOwn && orphaned?.operationId === sale.operation_id && orphaned.accountId !== sale.banks.bank_account_id
      ? `Чтобы записать его, вернитесь к оплате картой на${bankOf(orphaned.accountId)}. ` +
        `Если покупатель платит по-другому, верните ему ${where(orphan)} и нажмите «Оплата» ещё раз.`
      : ifStillHere(orphan, 'списать заново, нажмите «Оплата»');
  warnOfOrphan(orphan, advice);
  orphan.warnedAt = performance.now();
  return true;
}

const where = ({ amount, accountId }: Orphan) => `${tenge(amount)} на терминале${bankOf(accountId)}`;

const ifStillHere = (orphan: Orphan, toGoOn: string) =>
  `Если это тот же покупатель, верните ему ${where(orphan)}, если ещё не вернули. Чтобы ${toGoOn} ещё раз.`;

function warnOfOrphan({ amount }: Orphan, advice: string): void {
  const text = `Терминал уже списал ${tenge(amount)} по прошлой попытке — чек тогда не записался. ${advice}`;
  warn(text, 15_000, ORPHAN_WARNING_MS);
}

/** After a sale that is not recorded. With a new sum, such as after refused bonuses, the terminal will charge again. */
export function _warnTerminalChargedNoSale(hasNewSum = false): void {
  if (!_terminalPaidFor) return;
  if (hasNewSum) {
    orphanCharge();
    stoppedByOrphan(performance.now());
  } else warnOfUnrecorded(_terminalPaidFor.amount);
}

function warnOfUnrecorded(amount: number): void {
  const text =
    `Терминал уже списал ${tenge(amount)}, чек не записан. ` +
    'Нажмите «Оплата» ещё раз, не меняя чек, — терминал второй раз не спишет';
  warn(text, 10_000);
}

/** The receipt is recorded, and an earlier try has turned out too late to have paid for it as well. He still stands here. */
export function warnOfSecondPayment(): void {
  const others = _terminalOrphans.length;
  window.releaseUnclaimedPayment?.();
  const second = _terminalOrphans[others];
  if (!second) return;
  const text =
    `Терминал уже списал ${tenge(second.amount)} по прошлой попытке: покупатель заплатил дважды. ` +
    `Верните ему ${where(second)}`;
  warn(text, 15_000, ORPHAN_WARNING_MS);
  // Or it would stop the next customer's payment.
  second.warnedAt = performance.now();
}

/** The shop won't sell its goods, however often she presses. */
export function warnOfRefusedGoods(charge: Charge, why: string): void {
  const parts = partsOf(charge);
  const sums = parts.map(({ amount }) => tenge(amount)).join(' и ');
  const text =
    `Терминал уже списал ${sums}, чек не записан.\n${why}\n` +
    `Уберите эти товары из чека, верните покупателю ${parts.map(where).join(' и ')} и проведите оплату заново`;
  orphanCharge(charge);
  warn(text, 15_000, ORPHAN_WARNING_MS);
}

/** Asked before a receipt is put aside: it would come back as a new one, and be charged again. Says why. */
export function refusedForUnrecordedCharge(): boolean {
  const amount = _terminalPaidFor?.amount ?? window.unclaimedPaymentSum?.();
  if (amount) warnOfUnrecorded(amount);
  return Boolean(amount) || heldBackByOrphan();
}

/** After a look at another way of paying the receipt can still be recorded by its charge, but not once it is parked. */
function heldBackByOrphan(): boolean {
  const orphan = _terminalOrphans.find(
    ({ operationId }) => operationId && operationId === orphaned?.operationId,
  );
  if (!orphan) return false;
  orphan.heldAt ??= performance.now();
  if (performance.now() - orphan.heldAt >= READING_MS) return false;
  warnOfOrphan(orphan, ifStillHere(orphan, 'отложить чек, нажмите'));
  return true;
}

let mayEndAt = 0;

/** These warnings are long, and each takes back what the one before has advised. */
function warn(text: string, ms: number, leastMs = 0): void {
  endToasts('charge');
  showToast(text, 'warning', ms, 'charge');
  mayEndAt = performance.now() + leastMs;
}

/** With a recorded sale: the next customer must not be taken for the one who was charged. */
export function endChargeWarning(): void {
  const endsAt = mayEndAt;
  // A later warning has a time of its own.
  setTimeout(() => endsAt === mayEndAt && endToasts('charge'), endsAt - performance.now());
}
