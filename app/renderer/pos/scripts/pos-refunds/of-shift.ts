/** The refunds of the shift, and the way to a new one. */
import type { RefundRecord } from '../../../../records/sale.ts';
import { make } from '../../../lib/elements.ts';
import { amountOf, tenge, tengeNodes } from '../../lib/amounts.ts';
import { isDesktop } from '../../lib/context.ts';
import { find, setShown, setText } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { formatTime } from '../../lib/format.ts';
import { latestOnly } from '../../lib/latest.ts';
import { icon } from '../../lib/parts.ts';
import { readLocalRefunds } from '../../lib/refunded.ts';
import { askServer, NO_TIMEOUT } from '../../lib/server.ts';
import { showWindow } from '../../lib/windows.ts';
import { focusSearchInput } from '../pos-core/index.ts';
import { findReceipt, showHistoryModal } from '../pos-history/index.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { printRefundById } from '../pos-print/index.ts';
import type { RefundData } from './records.ts';

// While this window is open, a scanned code and a typed serial take the same way, through
// `findSale`.
defineWindow('refundsHistoryModal', { close: closeRefundsModal, scan: findSale, serial: findSale });

/**
 * Only `id` is sure to be there. The reason can come under either of two names, and `serverCard`
 * takes the first that isn't empty.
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
 * The kind picks the sign in `SIGNS`; the text is shown as it is.
 */
type Way = [kind: 'cash' | 'card' | 'debt', text: string];

/**
 * The common shape of a refund from the server and one from the computer, so that `refundCard`
 * needn't know the source. An optional field that is missing simply draws nothing.
 */
interface Card {
  title: string;
  time: string;
  amount: number;
  way: Way;
  receipt?: string;
  reason?: string;
  isUnsent?: boolean;
  /** Why the server did not take it. */
  refusal?: string;
  /**
   * The server's number of the refund. Cards made from local records have none and therefore get
   * no print button.
   */
  printId?: number;
  /** Refused for good, it stays in sight; its money left the drawer in another shift. */
  isEarlier?: boolean;
}

const NONE = 'Нет возвратов за смену';
/**
 * Shared by all loads of the list. Each load calls it at its start, which makes the earlier loads
 * outdated.
 */
const startLoad = latestOnly();

/**
 * The window opens before the list is loaded, so a slow server doesn't delay it. Until the answer
 * comes, it shows what the list held before.
 */
export async function showRefundsModal(): Promise<void> {
  if (!find('refundsHistoryModal')) return;
  dropFocus();
  showWindow('refundsHistoryModal');
  await loadRefundsHistory();
}

export function closeRefundsModal(): void {
  dropFocus();
  showWindow('refundsHistoryModal', false);
  focusSearchInput();
}

/** What is brought back leads to its receipt. Behind the window it would be sold to the next customer. */
function findSale(code: string, isFinished: boolean): void {
  closeRefundsModal();
  showHistoryModal();
  findReceipt(code, isFinished);
}

export async function loadRefundsHistory(): Promise<void> {
  const isNewest = startLoad();
  // Only the desktop program can read its own list. In a browser the server is asked even when
  // `isOnline` is false.
  const isLocal = isDesktop() && (!isOnline || window.isOfflineMode);
  const { cards, notice } = await (isLocal ? localList() : serverList());
  // A newer load may have begun during the wait, perhaps from the other source. Its list must not
  // be overwritten by this older one.
  if (!isNewest()) return;
  // A notice doesn't replace the cards but stands below them: if the server fails, the unsent
  // refunds are still listed. The text about an empty shift appears only when there is neither a
  // card nor a notice.
  const text = notice ?? (cards.length === 0 ? NONE : '');
  find('refundsHistoryList')?.replaceChildren(
    ...cards.map(refundCard),
    ...(text ? [make('p', { className: 'list-notice' }, text)] : []),
  );
  // Earlier refunds are drawn but not counted. With cards of 5000 and 3000 from this shift and an
  // old one of 2000, the chip shows 2 refunds and a sum of 8000. With a notice the chip is hidden,
  // because the list may then be incomplete.
  const ofShift = cards.filter((card) => !card.isEarlier);
  const sum = ofShift.reduce((all, card) => all + card.amount, 0);
  setText('refundsHeadChip', `${ofShift.length} · −${tenge(sum)}`);
  setShown('refundsHeadChip', ofShift.length > 0 && !notice);
}

/** The computer keeps a week of them. One that is not sent stays in sight, however old. */
async function localList(): Promise<{ cards: Card[]; notice?: string }> {
  try {
    const answer = await window.DesktopBridge!.getOfflineRefunds!();
    const refunds = (answer.success && answer.refunds) || [];
    return { cards: refunds.filter((refund) => !refund.synced || !isEarlier(refund)).map(localCard) };
  } catch (error) {
    console.error('Ошибка загрузки локальных возвратов:', error);
    return { cards: [], notice: 'Ошибка загрузки локальных возвратов' };
  }
}

/**
 * If either time is missing or unreadable, `Date.parse` gives NaN and the comparison is false.
 * Such a refund counts as one of this shift, so it stays in the list and in the sum.
 */
const isEarlier = ({ created_at }: RefundRecord) =>
  Date.parse(String(created_at)) < Date.parse(currentShift?.opened_at ?? '');

/** Before them stand those that the server does not have: their money has left the drawer all the same. */
async function serverList(): Promise<{ cards: Card[]; notice?: string }> {
  // The time in the address makes each request different, so a cached older list can't be the
  // answer.
  const { answer, failure } = await askServer<{ refunds: ServerRefund[] }>(
    `/api/pos/refunds?_t=${Date.now()}`,
    {
      timeoutMs: NO_TIMEOUT,
    },
  );
  // Read before the failure is checked, because these cards are needed in both cases. Synced
  // refunds are left out, as they would stand in the list twice beside the server's own.
  const unsent = (await readLocalRefunds()).filter((refund) => !refund.synced).map(localCard);
  if (failure) return { cards: unsent, notice: 'Ошибка загрузки' };
  // The extra requests for mixed payments run side by side, and `Promise.all` keeps the server's
  // order. Anything but an array counts as an empty list.
  const refunds = await Promise.all((Array.isArray(answer.refunds) ? answer.refunds : []).map(withLeftBank));
  return { cards: [...unsent, ...refunds.map(serverCard)], notice: answer.error };
}

/** Only the refund's paper names the second bank of a payment in two ways. */
async function withLeftBank(refund: ServerRefund): Promise<ServerRefund> {
  // Other methods need no second request. If the answer brings no bank name, `bothWays` describes
  // the payment as cash and card.
  if (refund.refund_method !== 'mixed') return refund;
  const { answer } = await askServer<{ refund_data: RefundData }>(`/api/pos/refund/${refund.id}`);
  return { ...refund, bank_name_left: answer.refund_data?.bank_name_left };
}

/**
 * The left part is cash unless a bank is named for it. Left 2000 and card 3000 read as "Нал" and
 * "карта" without that bank, and as two cards with it.
 */
const bothWays = (left: unknown, card: unknown, leftBank: unknown): Way =>
  leftBank
    ? ['card', `Карта ${tenge(left)} + карта ${tenge(card)}`]
    : ['cash', `Нал ${tenge(left)} + карта ${tenge(card)}`];

/**
 * Null means that nothing came off a debt, and the caller goes on to the other ways. A total of
 * 5000 with 3000 from the debt gives "С долга + нал" with 2000; with all 5000 from the debt, only
 * "С долга" is left.
 */
function debtWay(total: unknown, fromDebt: unknown): Way | null {
  const paidOut = amountOf(total) - amountOf(fromDebt);
  if (amountOf(fromDebt) <= 0) return null;
  return ['debt', paidOut > 0 ? `С долга + нал ${tenge(paidOut)}` : 'С долга'];
}

/**
 * The debt is looked at first, then a payment in two parts, and only then the single way.
 */
function localCard(refund: RefundRecord): Card {
  const [left, card, leftBank] = [
    amountOf(refund.cash_amount),
    amountOf(refund.card_amount),
    refund.bank_name_left,
  ];
  // A missing card sum alone doesn't prove cash. With left 4000, card 0 and a bank named for the
  // left part, the money went to a card. The same holds for the method "card" in a record without
  // sums.
  const isCash = card <= 0 && refund.refund_method !== 'card' && !leftBank;
  const oneWay: Way = isCash ? ['cash', 'Наличные'] : ['card', 'Карта'];
  return {
    title: 'Возврат',
    time: formatTime(refund.created_at as string | undefined),
    amount: amountOf(refund.total),
    way:
      debtWay(refund.total, refund.from_debt) ??
      (left > 0 && card > 0 ? bothWays(left, card, leftBank) : oneWay),
    receipt: refund.original_receipt,
    isUnsent: !refund.synced,
    refusal: refund.synced ? undefined : (refund.reject_reason ?? undefined),
    isEarlier: isEarlier(refund),
  };
}

/**
 * Sets neither `isUnsent` nor `isEarlier`, so a card from the server always counts in the chip.
 * The time is shown as the server wrote it, while `localCard` formats its own.
 */
function serverCard(refund: ServerRefund): Card {
  return {
    title: `Возврат №${refund.id}`,
    time: refund.created_at ?? '',
    amount: amountOf(refund.total),
    way: serverWay(refund),
    receipt: refund.receipt_number,
    reason: refund.reason || refund.refund_reason,
    printId: refund.id,
  };
}

function serverWay({
  total,
  from_debt,
  refund_method,
  cash_amount,
  card_amount,
  bank_name,
  bank_name_left,
}: ServerRefund): Way {
  // Comes before the method is looked at, so a refund that lowered a debt is shown as such
  // whatever its method.
  const ofDebt = debtWay(total, from_debt);
  if (ofDebt) return ofDebt;
  if (refund_method === 'mixed') return bothWays(cash_amount, card_amount, bank_name_left);
  // Every method other than "mixed" and "cash" ends up as a card, even a missing one.
  return refund_method === 'cash'
    ? ['cash', 'Наличные']
    : ['card', bank_name ? `Карта · ${bank_name}` : 'Карта'];
}

/**
 * The empty list for a debt makes its text stand without a sign.
 */
const SIGNS = { cash: ['banknote icon-small'], card: ['credit-card icon-small'], debt: [] };

function refundCard({ way: [kind, way], printId, ...card }: Card): HTMLElement {
  // Returns an array, so that a missing text spreads to nothing and leaves no empty span in the
  // card.
  const note = (text: string | false | undefined, className = '') =>
    text ? [make('span', { className }, text)] : [];
  const print = {
    type: 'button',
    className: 'key',
    title: 'Печать',
    // The `!` holds because the button is made only when `printId` is set.
    onclick: () => printRefundById(printId!),
  } as const;
  return make(
    'div',
    { className: 'refund-card' },
    icon('undo-2'),
    make(
      'div',
      {},
      make('b', {}, card.title),
      make(
        'div',
        { className: 'refund-card-notes' },
        ...note(card.time),
        make('b', { className: 'refund-way' }, ...SIGNS[kind].map(icon), way),
        ...note(card.receipt && `чек №${card.receipt}`),
        ...note(card.reason && `· ${card.reason}`),
        ...note(card.isUnsent && 'оффлайн', 'unsent-mark'),
        ...note(card.refusal && `Сервер не принял: ${card.refusal}`, 'refund-refusal'),
      ),
    ),
    make('b', { className: 'refund-card-sum' }, ...tengeNodes(card.amount, '−')),
    ...(printId ? [make('button', print, icon('printer'))] : []),
  );
}
