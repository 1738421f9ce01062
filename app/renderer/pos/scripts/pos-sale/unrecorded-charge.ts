/**
 * Money that a card terminal has taken and no recorded sale has used yet. It pays for the very same receipt at the
 * next press. Once that receipt is gone it is an orphan, which stops the next payment until the cashier has been told.
 */
import type { TerminalResult } from '../../../../records/terminal.ts';
import { formatTenge } from '../../lib/amounts.ts';
import { openTerminalNotes } from '../../lib/terminal-notes.ts';
import { endToasts, showToast } from '../pos-core/index.ts';
import { quotedBankName } from '../pos-payment/index.ts';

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

interface OrphanCharge {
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
let orphanCharges: OrphanCharge[] = [];
/** The latest of them whole: its receipt may be paid as before after all. */
let latestOrphanedCharge: Charge | null = null;
/** The sale that is being sent keeps its charge itself, also for a page that shares no storage with this one. */
let isKeptWithSale = false;

// A reload ends every receipt, so whatever the page before has noted is an orphan.
const saveNotes = openTerminalNotes<OrphanCharge>('charges', (noted) => {
  const isResumed = ({ operationId }: OrphanCharge) =>
    operationId && operationId === _terminalPaidFor?.operationId;
  orphanCharges.unshift(...noted.filter((orphan) => !isResumed(orphan)));
});

/** Each bank gives back its own part. */
const chargeParts = ({ amount, accountId, second, operationId }: Charge): OrphanCharge[] =>
  [
    { amount, accountId },
    { amount: 0, ...second },
  ]
    .filter((part) => part.amount)
    .map((part) => ({ ...part, operationId }));

function saveChargeNotes(): void {
  const charges = [
    ...orphanCharges,
    ...(_terminalPaidFor && !isKeptWithSale ? chargeParts(_terminalPaidFor) : []),
  ];
  saveNotes(charges.map(({ amount, operationId, accountId }) => ({ amount, operationId, accountId })));
}

export function rememberedCharge(): Charge | null {
  return _terminalPaidFor;
}

export function rememberCharge(charge: Charge): void {
  _terminalPaidFor = charge;
  dropOrphanCharge(charge);
}

/** Its sale is there after all, or under way again. */
export function dropOrphanCharge(charge: Pick<Charge, 'operationId'>): void {
  orphanCharges = orphanCharges.filter(({ operationId }) => operationId !== charge.operationId);
  saveChargeNotes();
}

export function keepChargeWithSale(withSale: boolean): void {
  isKeptWithSale = withSale;
  if (_terminalPaidFor) saveChargeNotes();
}

export function dropRecordedCharge(): void {
  if (!_terminalPaidFor) return;
  _terminalPaidFor = null;
  saveChargeNotes();
}

/** The receipt has changed, or is paid in another way. */
export function turnIntoOrphanCharge(charge = _terminalPaidFor): void {
  if (!charge) return;
  latestOrphanedCharge = charge;
  _terminalPaidFor = null;
  for (const part of chargeParts(charge)) addOrphanCharge(part);
}

/** Of this very payment, once: she may have given the money back since, as the warning told her. */
export function takeOrphanedCharge(operationId: string, amount: number, accountId?: number): Charge | null {
  const isSame =
    latestOrphanedCharge?.operationId === operationId &&
    latestOrphanedCharge.amount === amount &&
    latestOrphanedCharge.accountId === accountId;
  if (!isSame) return null;
  const charge = latestOrphanedCharge;
  latestOrphanedCharge = null;
  // She may keep the money after all.
  endToasts('charge');
  return charge;
}

/** Its receipt is over, and the next one may be put aside. */
export function orphanChargeAndWarn(): void {
  const parts = _terminalPaidFor ? chargeParts(_terminalPaidFor) : [];
  turnIntoOrphanCharge();
  latestOrphanedCharge = null;
  // He still stands here: the next payment would tell of it too late.
  if (parts.length > 0) {
    const text = `Терминал уже списал деньги за этот чек. Верните покупателю ${parts.map(amountOnTerminalText).join(' и ')}`;
    showChargeWarning(text, 15_000, ORPHAN_WARNING_MS);
  }
}

export function addOrphanCharge(orphan: OrphanCharge): void {
  orphanCharges.push(orphan);
  saveChargeNotes();
}

/** Its receipt is there again, and nobody has been told to give the money back. */
export function reclaimCharge(charge?: Charge): void {
  const orphan = orphanCharges.find(({ operationId }) => operationId === charge?.operationId);
  if (charge && orphan && orphan.warnedAt === undefined) rememberCharge(charge);
}

/**
 * Warns of the oldest orphan, and lets a later press pass. A `sale` whose whole sum it has paid can still be recorded by
 * it. Who is at its bank already has changed the sum, and would only press on and charge the card again.
 */
export function stopForOrphanCharge(
  pressedAt: number,
  sale?: { operation_id: string; total: number; banks: { bank_account_id?: number } },
): boolean {
  const isRead = ({ warnedAt }: OrphanCharge) => warnedAt !== undefined && pressedAt - warnedAt >= READING_MS;
  if (orphanCharges.some(isRead)) {
    orphanCharges = orphanCharges.filter((orphan) => !isRead(orphan));
    saveChargeNotes();
  }
  const [orphan] = orphanCharges;
  if (!orphan) return false;
  const isOwn = sale && orphan.operationId === sale.operation_id && orphan.amount === Math.round(sale.total);
  const advice =
    isOwn &&
    latestOrphanedCharge?.operationId === sale.operation_id &&
    latestOrphanedCharge.accountId !== sale.banks.bank_account_id
      ? `Чтобы записать его, вернитесь к оплате картой на${quotedBankName(latestOrphanedCharge.accountId)}. ` +
        `Если покупатель платит по-другому, верните ему ${amountOnTerminalText(orphan)} и нажмите «Оплата» ещё раз.`
      : returnMoneyAdvice(orphan, 'списать заново, нажмите «Оплата»');
  warnOfOrphan(orphan, advice);
  orphan.warnedAt = performance.now();
  return true;
}

const amountOnTerminalText = ({ amount, accountId }: OrphanCharge) =>
  `${formatTenge(amount)} на терминале${quotedBankName(accountId)}`;

const returnMoneyAdvice = (orphan: OrphanCharge, nextStep: string) =>
  `Если это тот же покупатель, верните ему ${amountOnTerminalText(orphan)}, если ещё не вернули. Чтобы ${nextStep} ещё раз.`;

function warnOfOrphan({ amount }: OrphanCharge, advice: string): void {
  const text = `Терминал уже списал ${formatTenge(amount)} по прошлой попытке — чек тогда не записался. ${advice}`;
  showChargeWarning(text, 15_000, ORPHAN_WARNING_MS);
}

/** After a sale that is not recorded. With a new sum, such as after refused bonuses, the terminal will charge again. */
export function _warnTerminalChargedNoSale(hasNewSum = false): void {
  if (!_terminalPaidFor) return;
  if (hasNewSum) {
    turnIntoOrphanCharge();
    stopForOrphanCharge(performance.now());
  } else warnOfUnrecordedCharge(_terminalPaidFor.amount);
}

function warnOfUnrecordedCharge(amount: number): void {
  const text =
    `Терминал уже списал ${formatTenge(amount)}, чек не записан. ` +
    'Нажмите «Оплата» ещё раз, не меняя чек, — терминал второй раз не спишет';
  showChargeWarning(text, 10_000);
}

/** The receipt is recorded, and an earlier try has turned out too late to have paid for it as well. He still stands here. */
export function warnOfSecondPayment(): void {
  const orphanCount = orphanCharges.length;
  window.releaseUnclaimedPayment?.();
  const second = orphanCharges[orphanCount];
  if (!second) return;
  const text =
    `Терминал уже списал ${formatTenge(second.amount)} по прошлой попытке: покупатель заплатил дважды. ` +
    `Верните ему ${amountOnTerminalText(second)}`;
  showChargeWarning(text, 15_000, ORPHAN_WARNING_MS);
  // Or it would stop the next customer's payment.
  second.warnedAt = performance.now();
}

/** The shop won't sell its goods, however often she presses. */
export function warnOfRefusedGoods(charge: Charge, why: string): void {
  const parts = chargeParts(charge);
  const sums = parts.map(({ amount }) => formatTenge(amount)).join(' и ');
  const text =
    `Терминал уже списал ${sums}, чек не записан.\n${why}\n` +
    `Уберите эти товары из чека, верните покупателю ${parts.map(amountOnTerminalText).join(' и ')} и проведите оплату заново`;
  turnIntoOrphanCharge(charge);
  showChargeWarning(text, 15_000, ORPHAN_WARNING_MS);
}

/** Asked before a receipt is put aside: it would come back as a new one, and be charged again. Says why. */
export function refuseParkingForCharge(): boolean {
  const amount = _terminalPaidFor?.amount ?? window.unclaimedPaymentSum?.();
  if (amount) warnOfUnrecordedCharge(amount);
  return Boolean(amount) || refuseParkingForOrphan();
}

/** After a look at another way of paying the receipt can still be recorded by its charge, but not once it is parked. */
function refuseParkingForOrphan(): boolean {
  const orphan = orphanCharges.find(
    ({ operationId }) => operationId && operationId === latestOrphanedCharge?.operationId,
  );
  if (!orphan) return false;
  orphan.heldAt ??= performance.now();
  if (performance.now() - orphan.heldAt >= READING_MS) return false;
  warnOfOrphan(orphan, returnMoneyAdvice(orphan, 'отложить чек, нажмите'));
  return true;
}

let warningMayEndAt = 0;

/** These warnings are long, and each takes back what the one before has advised. */
function showChargeWarning(text: string, ms: number, leastMs = 0): void {
  endToasts('charge');
  showToast(text, 'warning', ms, 'charge');
  warningMayEndAt = performance.now() + leastMs;
}

/** With a recorded sale: the next customer must not be taken for the one who was charged. */
export function endChargeWarning(): void {
  const endsAt = warningMayEndAt;
  // A later warning has a time of its own.
  setTimeout(() => endsAt === warningMayEndAt && endToasts('charge'), endsAt - performance.now());
}
