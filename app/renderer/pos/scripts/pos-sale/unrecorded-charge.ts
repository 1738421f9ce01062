/**
 * Money that a card terminal has taken, but that is not in a recorded sale yet. When the cashier presses
 * "ОПЛАТА" again, this money pays for the same receipt. If that receipt has changed or is gone, the charge is
 * an orphan. An orphan stops the next payment until the cashier was warned.
 */
import type { TerminalResult } from '../../../../records/terminal.ts';
import { formatTenge } from '../../lib/amounts.ts';
import { openTerminalNotes } from '../../lib/terminal-notes.ts';
import { endToasts, showToast } from '../pos-core/index.ts';
import { quotedBankName } from '../pos-payment/index.ts';

export interface Charge {
  operationId: string;
  amount: number;
  /** The terminal's success, or the cashier's word that the customer has paid on the terminal. */
  result: TerminalResult;
  terminalId: number;
  accountId: number;
  /** The left part of the same sale, which the cashier has taken by hand on a second bank's terminal. */
  second?: { amount: number; accountId?: number };
}

interface OrphanCharge {
  amount: number;
  operationId?: string;
  accountId?: number;
  warnedAt?: number;
  /** When the cashier first tried to park its receipt. */
  heldAt?: number;
}

/**
 * Milliseconds to read a warning. If the cashier presses "ОПЛАТА" or "Отложить чек" again sooner, the warning
 * comes again.
 */
const READING_MS = 2000;
/**
 * In milliseconds. When a sale is recorded, a warning to return money stays until it was shown for this time.
 * Otherwise a cashier in a hurry could not read it.
 */
const ORPHAN_WARNING_MS = 8000;

let _terminalPaidFor: Charge | null = null;
let orphanCharges: OrphanCharge[] = [];
/** The latest orphan with all its data, because its receipt may be recorded with this charge after all. */
let latestOrphanedCharge: Charge | null = null;
/**
 * While a sale is being sent, its charge is stored together with it, and needs no note of its own. The next
 * page finds the charge with that sale, even if it can't read the storage of this page.
 */
let isKeptWithSale = false;

// A reload ends every receipt. So the charges that the previous page has noted are orphans, except the charge
// of a sale that is being resumed.
const saveNotes = openTerminalNotes<OrphanCharge>('charges', (noted) => {
  const isResumed = ({ operationId }: OrphanCharge) =>
    operationId && operationId === _terminalPaidFor?.operationId;
  orphanCharges.unshift(...noted.filter((orphan) => !isResumed(orphan)));
});

/** One part for each bank, because each bank returns its own part. */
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
  const isFirstCall = _terminalPaidFor?.operationId !== charge.operationId;
  _terminalPaidFor = charge;
  // Remove this charge from the orphans, but only once: the customer may have paid the same sum several
  // times, and the other payments must be returned.
  const ownOrphans = isFirstCall ? chargeParts(charge).map((part) => findEqualOrphans(part)[0]) : [];
  orphanCharges = orphanCharges.filter((orphan) => !ownOrphans.includes(orphan));
  saveChargeNotes();
}

const findEqualOrphans = (charge: OrphanCharge) =>
  orphanCharges.filter(
    ({ operationId, amount, accountId }) =>
      operationId === charge.operationId && amount === charge.amount && accountId === charge.accountId,
  );

/** Called when the sale of this charge is booked after all, or when the cashier has read about the charge. */
export function dropOrphanCharge(charge: Pick<Charge, 'operationId'>): void {
  orphanCharges = orphanCharges.filter(({ operationId }) => operationId !== charge.operationId);
  saveChargeNotes();
}

export function setChargeKeptWithSale(withSale: boolean): void {
  isKeptWithSale = withSale;
  if (_terminalPaidFor) saveChargeNotes();
}

export function dropRecordedCharge(): void {
  if (!_terminalPaidFor) return;
  _terminalPaidFor = null;
  saveChargeNotes();
}

/** Called when the receipt has changed, or is paid in another way. */
export function turnIntoOrphanCharge(charge = _terminalPaidFor): void {
  if (!charge) return;
  latestOrphanedCharge = charge;
  _terminalPaidFor = null;
  for (const part of chargeParts(charge)) addOrphanCharge(part);
}

/**
 * Returns the latest orphan if it fits exactly this payment, and returns it only once. The caller must ask
 * before using it: the warning has told the cashier to return the money.
 */
export function takeOrphanedCharge(operationId: string, amount: number, accountId?: number): Charge | null {
  const isSame =
    latestOrphanedCharge?.operationId === operationId &&
    latestOrphanedCharge.amount === amount &&
    latestOrphanedCharge.accountId === accountId;
  if (!isSame) return null;
  const charge = latestOrphanedCharge;
  latestOrphanedCharge = null;
  // The warning asks to return the money, but now the shop may keep it.
  endToasts('charge');
  return charge;
}

/**
 * Called when the receipt of the charge has ended. `latestOrphanedCharge` is cleared, because it would stop
 * the parking of the next receipt.
 */
export function orphanChargeAndWarn(): void {
  const parts = _terminalPaidFor ? chargeParts(_terminalPaidFor) : [];
  turnIntoOrphanCharge();
  latestOrphanedCharge = null;
  // Warn now, while the customer is still here. The next payment would be too late.
  if (parts.length > 0) {
    const text = `Терминал уже списал деньги за этот чек. Верните покупателю ${amountsOnTerminalText(parts)}`;
    showChargeWarning(text, 15_000, ORPHAN_WARNING_MS);
  }
}

export function addOrphanCharge(orphan: OrphanCharge): void {
  orphanCharges.push(orphan);
  saveChargeNotes();
}

/**
 * Called when the receipt has the same goods again as when they were charged. The receipt gets its charge
 * back, unless the cashier was already told to return the money.
 */
export function reclaimCharge(charge?: Charge): void {
  const orphan = orphanCharges.find(({ operationId }) => operationId === charge?.operationId);
  if (charge && orphan && orphan.warnedAt === undefined) rememberCharge(charge);
}

/**
 * Stops the payment and warns about the oldest orphan and its equals. The next press of "ОПЛАТА" ignores
 * them, if the cashier had time to read the warning. If the orphan has paid for the whole `sale`, but at
 * another bank, the text advises to choose that bank again, because there the charge can be used.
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
  // Warn about equal charges at once. One warning for each would have the same words, so that "ОПЛАТА" would
  // seem to do nothing.
  const equalOrphans = findEqualOrphans(orphan);
  const isOwn = sale && orphan.operationId === sale.operation_id && orphan.amount === Math.round(sale.total);
  const advice =
    isOwn &&
    latestOrphanedCharge?.operationId === sale.operation_id &&
    latestOrphanedCharge.accountId !== sale.banks.bank_account_id
      ? `Чтобы записать его, вернитесь к оплате картой на${quotedBankName(latestOrphanedCharge.accountId)}. ` +
        `Если покупатель платит по-другому, верните ему ${amountsOnTerminalText(equalOrphans)} и нажмите «Оплата» ещё раз.`
      : returnMoneyAdvice(equalOrphans, 'списать заново, нажмите «Оплата»');
  warnOfOrphans(equalOrphans, advice);
  for (const one of equalOrphans) one.warnedAt = performance.now();
  return true;
}

type Amount = Pick<OrphanCharge, 'amount' | 'accountId'>;

/** For example "2 × 500 ₸ и 300 ₸". No total, because the terminal returns each payment separately. */
function joinEqualTexts(texts: string[]): string {
  const parts = [...new Set(texts)].map((text) => {
    const count = texts.filter((other) => other === text).length;
    return count > 1 ? `${count}\u00a0×\u00a0${text}` : text;
  });
  return parts.join(' и ');
}

const amountsText = (charges: Amount[]) => joinEqualTexts(charges.map(({ amount }) => formatTenge(amount)));

const amountsOnTerminalText = (charges: Amount[]) =>
  joinEqualTexts(
    charges.map(({ amount, accountId }) => `${formatTenge(amount)} на терминале${quotedBankName(accountId)}`),
  );

const returnMoneyAdvice = (orphans: OrphanCharge[], nextStep: string) =>
  `Если это тот же покупатель, верните ему ${amountsOnTerminalText(orphans)}, если ещё не вернули. Чтобы ${nextStep} ещё раз.`;

function warnOfOrphans(orphans: OrphanCharge[], advice: string): void {
  const text = `Терминал уже списал ${amountsText(orphans)} по прошлой попытке — чек тогда не записался. ${advice}`;
  showChargeWarning(text, 15_000, ORPHAN_WARNING_MS);
}

/**
 * Called after a sale that was not recorded. With `hasNewSum` the total has changed, for example because
 * bonuses were refused. Then the terminal will charge the new sum, and the old charge must be returned.
 */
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

/**
 * Called when the receipt is recorded. Earlier payments for it may have succeeded too late, so the customer
 * has paid several times. The warning comes while the customer is still here.
 */
export function releaseSecondPaymentAndWarn(recordedId: string): void {
  const orphanCount = orphanCharges.length;
  window.releaseUnclaimedPayment?.();
  const extra = orphanCharges.filter(
    ({ operationId }, index) => index >= orphanCount || operationId === recordedId,
  );
  if (extra.length === 0) return;
  const text =
    `Терминал уже списал ${amountsText(extra)} по прошлой попытке: ` +
    `покупатель заплатил ${extra.length > 1 ? 'несколько раз' : 'дважды'}. ` +
    `Верните ему ${amountsOnTerminalText(extra)}`;
  showChargeWarning(text, 15_000, ORPHAN_WARNING_MS);
  // The cashier was warned just now, so these charges must not stop the next customer's payment.
  for (const orphan of extra) orphan.warnedAt = performance.now();
}

/** For a charge whose goods the server refuses to sell. Pressing "ОПЛАТА" again would not help. */
export function orphanRefusedChargeAndWarn(charge: Charge, why: string): void {
  const parts = chargeParts(charge);
  const text =
    `Терминал уже списал ${amountsText(parts)}, чек не записан.\n${why}\n` +
    `Уберите эти товары из чека, верните покупателю ${amountsOnTerminalText(parts)} и проведите оплату заново`;
  turnIntoOrphanCharge(charge);
  showChargeWarning(text, 15_000, ORPHAN_WARNING_MS);
}

/**
 * Refuses to park a receipt that was already charged, and shows the reason. The receipt would come back as a
 * new one, and be charged again.
 */
export function refuseParkingForCharge(): boolean {
  const amount = _terminalPaidFor?.amount ?? window.unclaimedPaymentSum?.();
  if (amount) warnOfUnrecordedCharge(amount);
  return Boolean(amount) || refuseParkingForOrphan();
}

/**
 * If the cashier has tried another way of paying, the open receipt can still be recorded with its charge. A
 * parked receipt can't. So the first try to park the receipt only warns.
 */
function refuseParkingForOrphan(): boolean {
  const orphan = orphanCharges.find(
    ({ operationId }) => operationId && operationId === latestOrphanedCharge?.operationId,
  );
  if (!orphan) return false;
  orphan.heldAt ??= performance.now();
  if (performance.now() - orphan.heldAt >= READING_MS) return false;
  const equalOrphans = findEqualOrphans(orphan);
  warnOfOrphans(equalOrphans, returnMoneyAdvice(equalOrphans, 'отложить чек, нажмите'));
  return true;
}

let warningMayEndAt = 0;

/** Shows only the latest warning. These texts are long, and each replaces the advice of the last one. */
function showChargeWarning(text: string, ms: number, leastMs = 0): void {
  endToasts('charge');
  showToast(text, 'warning', ms, 'charge');
  warningMayEndAt = performance.now() + leastMs;
}

/**
 * Called when the sale is recorded. Ends the warning as soon as it could be read, because the cashier could
 * think that it is about the next customer.
 */
export function endChargeWarning(): void {
  const endsAt = warningMayEndAt;
  // Don't end a later warning, because the cashier may not have read it yet.
  setTimeout(() => endsAt === warningMayEndAt && endToasts('charge'), endsAt - performance.now());
}
