/**
 * A sale from a browser that got no answer may still be booked. If the same goods are then paid in another
 * way, or with other bonuses, discounts or debtors, the operation id stays the same. The server would answer
 * with the first sale, and the customer would pay something else than what is booked. If the goods have
 * changed, the id is new, and the server would book both sales. This file prevents both.
 */
import { pause } from '../../../lib/pause.ts';
import type { CartLine, PaymentMethod } from '../../globals.ts';
import { amountOrZero, formatTenge } from '../../lib/amounts.ts';
import { isTillOffline } from '../../lib/context.ts';
import { roundToThousandths } from '../../lib/line.ts';
import { roundToHundredths } from '../../lib/money.ts';
import { askServer, LATE_BOOKING_MS } from '../../lib/server.ts';
import { endToasts, showToast } from '../pos-core/index.ts';
import type { HistoryRow, HistorySale } from '../pos-history/records.ts';
import { type KeptSale, unansweredSale } from './kept-sale.ts';
import type { Sale } from './records.ts';
import { dropOrphanCharge, rememberedCharge } from './unrecorded-charge.ts';

const HISTORY_TIMEOUT_MS = 5000;
const LOOK_EVERY_MS = 5000;
const PAGE_SIZE = 100;
const NOTICE_MS = 10_000;

/** How the sale is paid, as a text to compare. The size of the banknote does not matter. */
function paymentTerms({
  total,
  items,
  cash_amount,
  card_amount,
  banks,
  customer,
}: Omit<Sale, 'sold'>): string {
  const bonuses = items.map((item) => item.bonus_discount ?? 0);
  return JSON.stringify([total, bonuses, cash_amount, card_amount, banks, customer?.id]);
}

/** The earlier unanswered sale, if it had other goods or was paid in another way. */
export function findConflictingSale(sale: Sale): Sale | null {
  const kept = unansweredSale();
  // While the program is offline, it can't ask the server about the earlier sale, but it must still sell.
  if (!kept || kept.onTill || isTillOffline()) return null;
  const earlier = kept.sale;
  const isSameGoods = earlier.operation_id === sale.operation_id;
  const hasItsCharge = !earlier.charge || rememberedCharge()?.operationId === earlier.operation_id;
  if (isSameGoods && hasItsCharge && paymentTerms(earlier) === paymentTerms(sale)) return null;
  return { ...earlier, sold: linesStillInCart(kept.lines) };
}

/**
 * The lines of the open receipt that were in the earlier sale, each with its quantity at that time. Their
 * prices may have changed since.
 */
function linesStillInCart(lines: CartLine[]): Map<CartLine, number> {
  const sold = new Map<CartLine, number>();
  for (const { product_id, mark_code, price, quantity } of lines) {
    let missing = quantity;
    const alike = cart.filter((line) => line.product_id === product_id && line.mark_code === mark_code);
    for (const line of alike.sort((a, b) => Number(b.price === price) - Number(a.price === price))) {
      const before = sold.get(line) ?? 0;
      const taken = Math.min(missing, roundToThousandths(line.quantity - before));
      if (taken > 0) sold.set(line, roundToThousandths(before + taken));
      missing = roundToThousandths(missing - taken);
    }
  }
  return sold;
}

/**
 * Returns the earlier sale as the server has booked it, false if the new one may be sent, and null if the
 * cashier has to wait. Shows the cashier what to do.
 */
export async function findBookedSale(earlier: Sale, sale: Sale): Promise<Sale | false | null> {
  const id = await findSaleInHistory(earlier.operation_id);
  if (id) {
    const booked = withCashHandedOver(sale, (await readBookedSale(earlier, id)) ?? earlier);
    warnOfBookedSale(booked);
    return booked;
  }
  // A sale with the same id can be sent again, because the server books only one of the two. But a card
  // terminal moves money before the server answers. So a sale on a terminal waits until the history can be
  // read.
  const isOnTerminal =
    earlier.charge || window.getTerminalForAccount?.(sale.banks.bank_account_id ?? null)?.has_token;
  if (earlier.operation_id === sale.operation_id && (id === false || !isOnTerminal)) return false;
  if (id === null) {
    const text = `Ошибка сервера. Повторите оплату на ${paymentText(earlier)} с теми же товарами, а остальное пробейте отдельно`;
    showRefusal(text, 'error');
    return null;
  }
  const age = Math.abs(Date.now() - (unansweredSale()?.givenUpAt ?? 0));
  if (age >= LATE_BOOKING_MS) return false;
  const seconds = Math.ceil((LATE_BOOKING_MS - age) / 1000);
  const text =
    `Оплата на ${formatTenge(earlier.total)} осталась без ответа и ещё может записаться. ` +
    `Повторите её с теми же товарами, а остальное пробейте отдельно — или подождите ${seconds} с`;
  showRefusal(text);
  return null;
}

/** Replaces the last such notice. After some presses of "ОПЛАТА", they would otherwise cover the window. */
function showRefusal(text: string, kind: 'warning' | 'error' = 'warning'): void {
  endToasts('unanswered');
  showToast(text, kind, NOTICE_MS, 'unanswered');
}

/**
 * Returns the booked sale with the change for the cash that the customer hands over now. The cash of the
 * booked try was given back.
 */
export function withCashHandedOver({ received, banks }: Sale, booked: Sale): Sale {
  // What goes to a second bank account is not cash.
  const handedOver = banks.bank_account_id_left ? 0 : received;
  const banknote = booked.payment_method === 'cash' ? handedOver : Math.min(handedOver, booked.received);
  const counted = Math.max(booked.cash_amount, banknote);
  return { ...booked, received: counted, change: roundToHundredths(counted - booked.cash_amount) };
}

/**
 * If a sale was sent several times under one id, the server has booked the request that came first. This
 * reads from the server how that one was paid. Returns `sale` itself if it was paid in the same way, and null
 * if the server does not tell.
 */
export async function readBookedSale(sale: Sale, id: number): Promise<Sale | null> {
  const path = `/api/pos/sale/${encodeURIComponent(id)}`;
  const { answer } = await askServer<{ sale: HistorySale }>(path, { timeoutMs: HISTORY_TIMEOUT_MS });
  const { payment_method, bank_name, bank_name_left, customer_name, items, ...card } = answer.sale ?? {};
  if (!payment_method) return null;
  const total = amountOrZero(card.total ?? sale.total);
  const card_amount = payment_method === 'card' ? total : amountOrZero(card.card_amount);
  const findAccountId = (name?: string | null, tried?: number) => {
    const known = splitBankAccountsEnabled && bankAccounts.find((one) => one.name === name);
    return known ? known.id : name ? tried : undefined;
  };
  const booked: Sale = {
    ...sale,
    total,
    payment_method: payment_method as PaymentMethod,
    received: amountOrZero(card.received),
    cash_amount: payment_method === 'cash' ? total : amountOrZero(card.cash_amount),
    card_amount,
    banks: {
      bank_account_id: findAccountId(bank_name, sale.banks.bank_account_id),
      bank_account_id_left: findAccountId(bank_name_left, sale.banks.bank_account_id_left),
    },
    // The server's answer has no customer id.
    customer: payment_method === 'debt' ? { id: 0, name: customer_name ?? '' } : null,
    // Discounts and bonuses may have changed between the tries, so print what was booked.
    printed: (items as Sale['printed'] | undefined) ?? sale.printed,
    discount_amount: amountOrZero(card.discount_amount),
    fee: { ...sale.fee, service_fee_amount: amountOrZero(card.service_fee_amount) },
    loyaltyInfo: card.loyalty ?? null,
    // Money that a terminal has taken for another try is not part of this sale. It must still be returned.
    charge: sale.charge?.amount === Math.round(card_amount) ? sale.charge : undefined,
  };
  return paymentText(booked) === paymentText(sale) ? sale : booked;
}

export function warnOfBookedSale(sale: Sale | null): void {
  const text = sale
    ? `Этот чек уже записан на ${paymentText(sale)} — ${bookedSaleAdvice(sale)}${changedGoodsText(sale)}`
    : 'Чек мог записаться по прежней попытке — проверьте в истории, как он оплачен';
  showToast(text, 'warning', NOTICE_MS);
}

/**
 * For an unanswered sale whose receipt was emptied. If the server books it after all, the cashier must know:
 * the goods may have been sold a second time, or the customer may have gone without paying.
 */
export async function watchEmptiedSale({ sale, givenUpAt = 0 }: KeptSale): Promise<void> {
  while (true) {
    const isLate = Math.abs(Date.now() - givenUpAt) >= LATE_BOOKING_MS;
    const id = await findSaleInHistory(sale.operation_id);
    if (id) {
      if (sale.charge) dropOrphanCharge(sale.charge);
      const { total } = (await readBookedSale({ ...sale, sold: new Map() }, id)) ?? sale;
      const text = `Очищенный чек всё же записан на ${formatTenge(total)} — если он лишний, оформите возврат`;
      return showToast(text, 'warning', NOTICE_MS);
    }
    if (isLate && id === false) return;
    await pause(LOOK_EVERY_MS);
  }
}

/** Returns the sale's id, false if the history does not contain the sale, and null if it can't be read. */
async function findSaleInHistory(operationId: string): Promise<number | false | null> {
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

/** For example "200 ₸ наличными и 280 ₸ картой". */
function paymentText({ total, customer, cash_amount, card_amount, banks }: Sale): string {
  if (customer) return `${formatTenge(total)} в долг: ${customer.name}`;
  const accountName = (id?: number) => bankAccounts.find((one) => one.id === id)?.name;
  const [left, right] = [accountName(banks.bank_account_id_left), accountName(banks.bank_account_id)];
  const parts = [
    cash_amount > 0 && `${formatTenge(cash_amount)} ${left ? `на счёт «${left}»` : 'наличными'}`,
    card_amount > 0 && `${formatTenge(card_amount)} картой${right ? ` на счёт «${right}»` : ''}`,
  ];
  return parts.filter(Boolean).join(' и ') || formatTenge(total);
}

function bookedSaleAdvice({ customer, charge }: Sale): string {
  if (customer) return 'деньги за него не берите';
  if (charge) return `${formatTenge(charge.amount)} покупатель уже заплатил на терминале`;
  return 'рассчитайте покупателя именно так, а принятое иначе верните';
}

/**
 * Returns a text about goods that were added to the receipt or removed from it since the booked try. Empty if
 * there are none.
 */
function changedGoodsText({ items, sold }: Sale): string {
  const sumQuantities = (quantities: number[]) =>
    roundToThousandths(quantities.reduce((all, quantity) => all + quantity, 0));
  const quantityOf = ({ quantity }: { quantity: number }) => quantity;
  const soldQuantity = sumQuantities([...sold.values()]);
  const addedText =
    sumQuantities(cart.map(quantityOf)) > soldQuantity
      ? '. Добавленное осталось в чеке, оплатите его отдельно'
      : '';
  return sumQuantities(items.map(quantityOf)) > soldQuantity
    ? `${addedText}. Убранное из чека оформите возвратом`
    : addedText;
}

/**
 * Refuses to park a receipt whose sale got no answer, and shows the reason. The receipt would come back with
 * a new operation id, and could be booked twice.
 */
export function refuseParkingUnansweredSale(): boolean {
  if (!unansweredSale()) return false;
  const text =
    'Этот чек остался без ответа сервера, отложить его нельзя — повторите оплату, дважды он не запишется';
  showRefusal(text);
  return true;
}
