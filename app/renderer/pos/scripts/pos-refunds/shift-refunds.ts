/** The window with the refunds of the shift. From here the cashier can also start a new refund. */
import type { RefundRecord } from '../../../../records/sale.ts';
import { makeElement } from '../../../lib/elements.ts';
import { amountOrZero, formatTenge, tengeNodes } from '../../lib/amounts.ts';
import { isDesktop } from '../../lib/context.ts';
import { findById, setShown, setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { formatTime } from '../../lib/format.ts';
import { createLatestTracker } from '../../lib/latest-tracker.ts';
import { readLocalRefunds } from '../../lib/local-refunds.ts';
import { askServer, NO_TIMEOUT } from '../../lib/server.ts';
import { icon } from '../../lib/small-elements.ts';
import { setWindowOpen } from '../../lib/windows.ts';
import { focusSearchInput } from '../pos-core/index.ts';
import { findReceipt, showHistoryModal } from '../pos-history/index.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { printRefundById } from '../pos-print/index.ts';
import type { RefundData } from './records.ts';

// Goods scans and serial numbers both go to the receipt search. The handlers are declared further
// down, which works because function declarations are hoisted; as `const` arrows they would throw
// when this module loads.
defineWindow('refundsHistoryModal', {
  close: closeRefundsModal,
  scan: findScannedReceipt,
  serial: findScannedReceipt,
});

/**
 * Only `id` is certain to be there. The reason may come under either of two names, and
 * `serverRefundCard` takes the first that isn't empty.
 */
interface ServerRefund {
  id: number;
  created_at?: string;
  total?: number;
  from_debt?: number;
  refund_method?: string;
  cash_amount?: number;
  card_amount?: number;
  bank_name?: string | null;
  bank_name_left?: string | null;
  receipt_number?: string;
  reason?: string;
  refund_reason?: string;
}

/**
 * The kind picks the icon in `WAY_ICONS`; the text is what the cashier reads beside it.
 */
type RefundWay = [kind: 'cash' | 'card' | 'debt', text: string];

interface RefundCard {
  title: string;
  time: string;
  amount: number;
  way: RefundWay;
  receipt?: string;
  reason?: string;
  isUnsent?: boolean;
  /** Why the server has refused the refund. */
  refusal?: string;
  /**
   * Set only for refunds from the server's list. A card without it gets no print button.
   */
  printId?: number;
  /**
   * The refund was made in an earlier shift, so this shift's sum doesn't contain it. It is still shown
   * because it is unsent.
   */
  isEarlier?: boolean;
}

const NO_REFUNDS_TEXT = 'Нет возвратов за смену';
/**
 * Shared by all loads of the list, so that each load can tell whether a later one has started.
 */
const startLoad = createLatestTracker();

/**
 * The window opens before the list is loaded, so a slow server doesn't delay it. Does nothing on a
 * page without this window.
 */
export async function showRefundsModal(): Promise<void> {
  if (!findById('refundsHistoryModal')) return;
  dropFocus();
  setWindowOpen('refundsHistoryModal');
  await loadRefundsHistory();
}

export function closeRefundsModal(): void {
  dropFocus();
  setWindowOpen('refundsHistoryModal', false);
  focusSearchInput();
}

/**
 * Finds the receipt of goods that a customer brings back. Otherwise a scan would add them to the receipt
 * behind this window, and the next customer would pay for them.
 */
function findScannedReceipt(code: string, isFinished: boolean): void {
  closeRefundsModal();
  showHistoryModal();
  findReceipt(code, isFinished);
}

export async function loadRefundsHistory(): Promise<void> {
  const isNewest = startLoad();
  // Only the desktop till has its own store of refunds to read. In a browser the server is asked
  // even when the connection seems lost.
  const isLocal = isDesktop() && (!isOnline || window.isOfflineMode);
  const { cards, notice } = await (isLocal ? readLocalCards() : readServerCards(isNewest.signal));
  // Loads can finish in another order than they began. A load that has been overtaken must stop
  // here, or its older list would replace the newer one.
  if (!isNewest()) return;
  // A notice doesn't hide the cards: the unsent refunds can stand above an error text. The text
  // about an empty list appears only if there is neither a card nor a notice.
  const text = notice ?? (cards.length === 0 ? NO_REFUNDS_TEXT : '');
  findById('refundsHistoryList')?.replaceChildren(
    ...cards.map(drawRefundCard),
    ...(text ? [makeElement('p', { className: 'list-notice' }, text)] : []),
  );
  // With refunds of 3000 and 2000 in this shift and an unsent one of 1500 from an earlier shift,
  // three cards are drawn, but the chip shows 2 refunds and 5000.
  const ofShift = cards.filter((card) => !card.isEarlier);
  const sum = ofShift.reduce((all, card) => all + card.amount, 0);
  setText('refundsHeadChip', `${ofShift.length} · −${formatTenge(sum)}`);
  // With a notice the list may be incomplete, so its sum is not shown.
  setShown('refundsHeadChip', ofShift.length > 0 && !notice);
}

/** The till keeps refunds for a week. This shows those of the shift and all unsent ones. */
async function readLocalCards(): Promise<{ cards: RefundCard[]; notice?: string }> {
  try {
    const answer = await window.DesktopBridge!.getOfflineRefunds!();
    const refunds = (answer.success && answer.refunds) || [];
    // A refund is left out only if it is both sent and from an earlier shift.
    return {
      cards: refunds.filter((refund) => !refund.synced || !isOfEarlierShift(refund)).map(localRefundCard),
    };
  } catch (error) {
    console.error('Ошибка загрузки локальных возвратов:', error);
    return { cards: [], notice: 'Ошибка загрузки локальных возвратов' };
  }
}

/**
 * Without an open shift, `Date.parse('')` gives NaN, and a comparison with NaN is false. So no
 * refund counts as earlier then, and the same goes for a refund with an unreadable date.
 */
const isOfEarlierShift = ({ created_at }: RefundRecord) =>
  Date.parse(String(created_at)) < Date.parse(currentShift?.opened_at ?? '');

/** Returns first the refunds that the server doesn't have yet, and then the server's refunds. */
async function readServerCards(signal: AbortSignal): Promise<{ cards: RefundCard[]; notice?: string }> {
  // The changing `_t` keeps a cached list from being shown. There is no time limit, but `signal`
  // ties the request to the load that started it.
  const { ok, answer, signedOut } = await askServer<{ refunds: ServerRefund[] }>(
    `/api/pos/refunds?_t=${Date.now()}`,
    {
      timeoutMs: NO_TIMEOUT,
      signal,
    },
  );
  // Read before the reply is checked, because the unsent refunds are shown even if the server's
  // list can't be.
  const unsent = (await readLocalRefunds()).filter((refund) => !refund.synced).map(localRefundCard);
  if (signedOut) return { cards: unsent, notice: 'Сессия кассира истекла' };
  if (!ok) return { cards: unsent, notice: answer.error || 'Ошибка загрузки' };
  // The extra requests run side by side, and `Promise.all` keeps the server's order.
  const refunds = await Promise.all(
    (Array.isArray(answer.refunds) ? answer.refunds : []).map(loadSecondBankName),
  );
  return { cards: [...unsent, ...refunds.map(serverRefundCard)], notice: answer.error };
}

/**
 * Adds the name of the second bank, if a payment was split between two banks. The server's list of refunds
 * doesn't contain this name, but the data for the refund's paper does.
 */
async function loadSecondBankName(refund: ServerRefund): Promise<ServerRefund> {
  // Only a mixed refund can have a second bank, so the others cost no extra request.
  if (refund.refund_method !== 'mixed') return refund;
  const { answer } = await askServer<{ refund_data: RefundData }>(`/api/pos/refund/${refund.id}`);
  return { ...refund, bank_name_left: answer.refund_data?.bank_name_left };
}

/**
 * The left part counts as cash unless a bank is named for it. So 2000 and 3000 read as cash plus
 * card without `leftBank`, and as two cards with it.
 */
const mixedWay = (left: unknown, card: unknown, leftBank: unknown): RefundWay =>
  leftBank
    ? ['card', `Карта ${formatTenge(left)} + карта ${formatTenge(card)}`]
    : ['cash', `Нал ${formatTenge(left)} + карта ${formatTenge(card)}`];

/**
 * Returns null if nothing was written off a debt, so the caller goes on to the other ways. Of a
 * total of 5000 with 3000 off the debt, 2000 is shown as cash; with all 5000 off the debt, no cash
 * is mentioned.
 */
function debtWay(total: unknown, fromDebt: unknown): RefundWay | null {
  const paidOut = amountOrZero(total) - amountOrZero(fromDebt);
  if (amountOrZero(fromDebt) <= 0) return null;
  return ['debt', paidOut > 0 ? `С долга + нал ${formatTenge(paidOut)}` : 'С долга'];
}

function localRefundCard(refund: RefundRecord): RefundCard {
  const [left, card, leftBank] = [
    amountOrZero(refund.cash_amount),
    amountOrZero(refund.card_amount),
    refund.bank_name_left,
  ];
  // A left part of 4000 with no card part is still a card refund if `bank_name_left` is set.
  const isCash = card <= 0 && refund.refund_method !== 'card' && !leftBank;
  const oneWay: RefundWay = isCash ? ['cash', 'Наличные'] : ['card', 'Карта'];
  // The debt is checked first, then a split, which needs both parts above zero. A refusal is shown
  // only while the refund is unsent.
  return {
    title: 'Возврат',
    time: formatTime(refund.created_at as string | undefined),
    amount: amountOrZero(refund.total),
    way:
      debtWay(refund.total, refund.from_debt) ??
      (left > 0 && card > 0 ? mixedWay(left, card, leftBank) : oneWay),
    receipt: refund.original_receipt,
    isUnsent: !refund.synced,
    refusal: refund.synced ? undefined : (refund.reject_reason ?? undefined),
    isEarlier: isOfEarlierShift(refund),
  };
}

/**
 * The time is shown just as the server sends it, while a local refund's time goes through
 * `formatTime`.
 */
function serverRefundCard(refund: ServerRefund): RefundCard {
  return {
    title: `Возврат №${refund.id}`,
    time: refund.created_at ?? '',
    amount: amountOrZero(refund.total),
    way: serverRefundWay(refund),
    receipt: refund.receipt_number,
    reason: refund.reason || refund.refund_reason,
    printId: refund.id,
  };
}

function serverRefundWay({
  total,
  from_debt,
  refund_method,
  cash_amount,
  card_amount,
  bank_name,
  bank_name_left,
}: ServerRefund): RefundWay {
  // A debt outranks the refund method, as it does for local refunds.
  const wayOfDebt = debtWay(total, from_debt);
  if (wayOfDebt) return wayOfDebt;
  if (refund_method === 'mixed') return mixedWay(cash_amount, card_amount, bank_name_left);
  // Whatever is neither mixed nor cash is shown as a card, even a missing method.
  return refund_method === 'cash'
    ? ['cash', 'Наличные']
    : ['card', bank_name ? `Карта · ${bank_name}` : 'Карта'];
}

/**
 * These are lists so that a debt, which has no icon, simply adds nothing to the card.
 */
const WAY_ICONS = { cash: ['banknote icon-small'], card: ['credit-card icon-small'], debt: [] };

function drawRefundCard({ way: [kind, way], printId, ...card }: RefundCard): HTMLElement {
  // Returns a list, so a missing note leaves no empty element when it is spread into the card.
  const drawNote = (text: string | false | undefined, className = '') =>
    text ? [makeElement('span', { className }, text)] : [];
  const print = {
    type: 'button',
    className: 'key',
    title: 'Печать',
    // `printId` is certain here, because the button is added only if there is one.
    onclick: () => printRefundById(printId!),
  } as const;
  return makeElement(
    'div',
    { className: 'refund-card' },
    icon('undo-2'),
    makeElement(
      'div',
      {},
      makeElement('b', {}, card.title),
      makeElement(
        'div',
        { className: 'refund-card-notes' },
        ...drawNote(card.time),
        makeElement('b', { className: 'refund-way' }, ...WAY_ICONS[kind].map(icon), way),
        ...drawNote(card.receipt && `чек №${card.receipt}`),
        ...drawNote(card.reason && `· ${card.reason}`),
        ...drawNote(card.isUnsent && 'оффлайн', 'unsent-mark'),
        ...drawNote(card.refusal && `Сервер не принял: ${card.refusal}`, 'refund-refusal'),
      ),
    ),
    makeElement('b', { className: 'refund-card-sum' }, ...tengeNodes(card.amount, '−')),
    ...(printId ? [makeElement('button', print, icon('printer'))] : []),
  );
}
