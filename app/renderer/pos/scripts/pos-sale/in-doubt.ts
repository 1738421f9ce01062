/**
 * A browser's sale that got no answer may be recorded. Paid again in another way, or with other bonuses, discount or
 * debtor, it keeps its operation id, and the shop would answer with the first sale: the customer would pay one thing
 * and be booked another. Paid again with other goods it gets a new id, and the shop would have both.
 */
import { pause } from '../../../lib/pause.ts';
import type { CartLine, PaymentMethod } from '../../globals.ts';
import { amountOf, tenge } from '../../lib/amounts.ts';
import { isCutOff } from '../../lib/context.ts';
import { thousandths } from '../../lib/line.ts';
import { hundredths } from '../../lib/money.ts';
import { askServer, DOUBT_MS } from '../../lib/server.ts';
import { showToast } from '../pos-core/index.ts';
import type { HistoryRow, HistorySale } from '../pos-history/records.ts';
import { dropOrphanOf, rememberedCharge } from './charge-memory.ts';
import { givenUpSale, type KeptSale } from './kept.ts';
import type { Sale } from './records.ts';

const HISTORY_TIMEOUT_MS = 5000;
const LOOK_EVERY_MS = 5000;
const PAGE_SIZE = 100;
const NOTICE_MS = 10_000;

/** What was paid how belongs to them, the size of the note doesn't. */
function terms({ total, items, cash_amount, card_amount, banks, customer }: Omit<Sale, 'sold'>): string {
  const bonuses = items.map((item) => item.bonus_discount ?? 0);
  return JSON.stringify([total, bonuses, cash_amount, card_amount, banks, customer?.id]);
}

/** The attempt before, if that was for other goods or on other terms. */
export function attemptInDoubt(sale: Sale): Sale | null {
  const kept = givenUpSale();
  // The program without its server can ask nobody, and must sell.
  if (!kept || kept.onTill || isCutOff()) return null;
  const earlier = kept.sale;
  const isSameGoods = earlier.operation_id === sale.operation_id;
  const hasItsCharge = !earlier.charge || rememberedCharge()?.operationId === earlier.operation_id;
  if (isSameGoods && hasItsCharge && terms(earlier) === terms(sale)) return null;
  return { ...earlier, sold: stillInCart(kept.lines) };
}

/** How much of which line of the receipt was in it then. Its price may have changed since. */
function stillInCart(lines: CartLine[]): Map<CartLine, number> {
  const sold = new Map<CartLine, number>();
  for (const { product_id, mark_code, price, quantity } of lines) {
    let missing = quantity;
    const alike = cart.filter((line) => line.product_id === product_id && line.mark_code === mark_code);
    for (const line of alike.sort((a, b) => Number(b.price === price) - Number(a.price === price))) {
      const before = sold.get(line) ?? 0;
      const taken = Math.min(missing, thousandths(line.quantity - before));
      if (taken > 0) sold.set(line, thousandths(before + taken));
      missing = thousandths(missing - taken);
    }
  }
  return sold;
}

/** The earlier sale as the shop has it. Says what the cashier must know. Null while the shop can't tell. */
export async function findRecorded(earlier: Sale, sale: Sale): Promise<Sale | false | null> {
  const id = await findInHistory(earlier.operation_id);
  if (id) {
    const booked = withNoteOf(sale, (await asBooked(earlier, id)) ?? earlier);
    tellBooked(booked);
    return booked;
  }
  // Under one id the shop books one of the two, whenever they arrive, and its answer tells which. Only a terminal's
  // money moves before that answer, so it waits for the history.
  const isOnTerminal =
    earlier.charge || window.getTerminalForAccount?.(sale.banks.bank_account_id ?? null)?.has_token;
  if (earlier.operation_id === sale.operation_id && (id === false || !isOnTerminal)) return false;
  if (id === null) {
    const text = `Ошибка сервера. Повторите оплату на ${payment(earlier)} с теми же товарами, а остальное пробейте отдельно`;
    showToast(text, 'error', NOTICE_MS);
    return null;
  }
  const age = Math.abs(Date.now() - (givenUpSale()?.givenUpAt ?? 0));
  if (age >= DOUBT_MS) return false;
  const seconds = Math.ceil((DOUBT_MS - age) / 1000);
  const text =
    `Оплата на ${tenge(earlier.total)} осталась без ответа и ещё может записаться. ` +
    `Повторите её с теми же товарами, а остальное пробейте отдельно — или подождите ${seconds} с`;
  showToast(text, 'warning', NOTICE_MS);
  return null;
}

/** The customer has taken back the note of the try that is booked: he gets change for the one that he hands over now. */
export function withNoteOf({ received, banks }: Sale, booked: Sale): Sale {
  // What goes to a second account is no note.
  const now = banks.bank_account_id_left ? 0 : received;
  const note = booked.payment_method === 'cash' ? now : Math.min(now, booked.received);
  const counted = Math.max(booked.cash_amount, note);
  return { ...booked, received: counted, change: hundredths(counted - booked.cash_amount) };
}

/**
 * Of all tries under one id the shop books the one that came first, perhaps only now: its card tells which. Null when
 * that can't be read.
 */
export async function asBooked(sale: Sale, id: number): Promise<Sale | null> {
  const path = `/api/pos/sale/${encodeURIComponent(id)}`;
  const { answer } = await askServer<{ sale: HistorySale }>(path, { timeoutMs: HISTORY_TIMEOUT_MS });
  const { payment_method, bank_name, bank_name_left, customer_name, items, ...card } = answer.sale ?? {};
  if (!payment_method) return null;
  const total = amountOf(card.total ?? sale.total);
  const card_amount = payment_method === 'card' ? total : amountOf(card.card_amount);
  const account = (name?: string | null, tried?: number) => {
    const known = splitBankAccountsEnabled && bankAccounts.find((one) => one.name === name);
    return known ? known.id : name ? tried : undefined;
  };
  const booked: Sale = {
    ...sale,
    total,
    payment_method: payment_method as PaymentMethod,
    received: amountOf(card.received),
    cash_amount: payment_method === 'cash' ? total : amountOf(card.cash_amount),
    card_amount,
    banks: {
      bank_account_id: account(bank_name, sale.banks.bank_account_id),
      bank_account_id_left: account(bank_name_left, sale.banks.bank_account_id_left),
    },
    // His number is not on the card.
    customer: payment_method === 'debt' ? { id: 0, name: customer_name ?? '' } : null,
    // Discounts and bonuses may have changed between the tries.
    printed: (items as Sale['printed'] | undefined) ?? sale.printed,
    discount_amount: amountOf(card.discount_amount),
    fee: { ...sale.fee, service_fee_amount: amountOf(card.service_fee_amount) },
    loyaltyInfo: card.loyalty ?? null,
    // What a terminal has taken for another try is still to be given back.
    charge: sale.charge?.amount === Math.round(card_amount) ? sale.charge : undefined,
  };
  return payment(booked) === payment(sale) ? sale : booked;
}

export function tellBooked(sale: Sale | null): void {
  const text = sale
    ? `Этот чек уже записан на ${payment(sale)} — ${advice(sale)}${aboutChanges(sale)}`
    : 'Чек мог записаться по прежней попытке — проверьте в истории, как он оплачен';
  showToast(text, 'warning', NOTICE_MS);
}

/** Its receipt was emptied: rung up anew it is another sale, and without a customer its money is missing. */
export async function tellIfRecorded({ sale, givenUpAt = 0 }: KeptSale): Promise<void> {
  while (true) {
    const isLate = Math.abs(Date.now() - givenUpAt) >= DOUBT_MS;
    const id = await findInHistory(sale.operation_id);
    if (id) {
      if (sale.charge) dropOrphanOf(sale.charge);
      const { total } = (await asBooked({ ...sale, sold: new Map() }, id)) ?? sale;
      const text = `Очищенный чек всё же записан на ${tenge(total)} — если он лишний, оформите возврат`;
      return showToast(text, 'warning', NOTICE_MS);
    }
    if (isLate && id === false) return;
    await pause(LOOK_EVERY_MS);
  }
}

async function findInHistory(operationId: string): Promise<number | false | null> {
  for (let page = 1; ; page++) {
    const { ok, answer } = await askServer<{ sales: HistoryRow[]; total_pages: number }>(
      `/api/pos/history?page=${page}&page_size=${PAGE_SIZE}&_t=${Date.now()}`,
      { timeoutMs: HISTORY_TIMEOUT_MS },
    );
    if (!ok || !answer.sales) return null;
    const row = answer.sales.find((one) => one.operation_id === operationId);
    if (row) return row.id;
    if (page >= (answer.total_pages ?? 1)) return false;
  }
}

/** "200 ₸ наличными и 280 ₸ картой" */
function payment({ total, customer, cash_amount, card_amount, banks }: Sale): string {
  if (customer) return `${tenge(total)} в долг: ${customer.name}`;
  const account = (id?: number) => bankAccounts.find((one) => one.id === id)?.name;
  const [left, right] = [account(banks.bank_account_id_left), account(banks.bank_account_id)];
  const parts = [
    cash_amount > 0 && `${tenge(cash_amount)} ${left ? `на счёт «${left}»` : 'наличными'}`,
    card_amount > 0 && `${tenge(card_amount)} картой${right ? ` на счёт «${right}»` : ''}`,
  ];
  return parts.filter(Boolean).join(' и ') || tenge(total);
}

function advice({ customer, charge }: Sale): string {
  if (customer) return 'деньги за него не берите';
  if (charge) return `${tenge(charge.amount)} покупатель уже заплатил на терминале`;
  return 'рассчитайте покупателя именно так, а принятое иначе верните';
}

/** The recorded goods leave the receipt now; what has joined them stays in it. */
function aboutChanges({ items, sold }: Sale): string {
  const sum = (quantities: number[]) => thousandths(quantities.reduce((all, quantity) => all + quantity, 0));
  const quantityOf = ({ quantity }: { quantity: number }) => quantity;
  const leaves = sum([...sold.values()]);
  const added =
    sum(cart.map(quantityOf)) > leaves ? '. Добавленное осталось в чеке, оплатите его отдельно' : '';
  return sum(items.map(quantityOf)) > leaves ? `${added}. Убранное из чека оформите возвратом` : added;
}

/** Asked before a receipt is put aside: it would come back under a new operation id, and be booked again. Says why. */
export function refusedForUnansweredSale(): boolean {
  if (!givenUpSale()) return false;
  const text =
    'Этот чек остался без ответа сервера, отложить его нельзя — повторите оплату, дважды он не запишется';
  showToast(text, 'warning', NOTICE_MS);
  return true;
}
