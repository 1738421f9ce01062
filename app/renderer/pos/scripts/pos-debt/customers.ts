/** A customer as the two lists show it: for a sale on debt, and for a repayment. */
import type { Customer } from '../../../../records/people.ts';
import { phoneDigits } from '../../../../records/phone.ts';
import { roundToHundredths } from '../../lib/money.ts';

export const PAGE_SIZE = 20;
const DEFAULT_LIMIT = 10_000;

export interface Person {
  id: number;
  name: string;
  phone?: string | null;
}

/** A customer in the list for a sale on debt. `available` is negative when the debt is above the limit. */
export interface Buyer extends Person {
  total_debt: number;
  debt_limit: number;
  debt_blocked: boolean;
  available: number;
}

export interface Debtor extends Person {
  current_debt: number;
}

export interface CustomerPage<Row> {
  customers: Row[];
  page: number;
  total_pages: number;
}

export function toBuyer({ id, name, phone, current_debt, debt_limit, debt_blocked }: Customer): Buyer {
  const total_debt = current_debt || 0;
  const limit = debt_limit ?? DEFAULT_LIMIT;
  const available = roundToHundredths(limit - total_debt);
  return { id, name, phone, total_debt, debt_limit: limit, debt_blocked: debt_blocked === 1, available };
}

export function filterCustomers<Row extends Person>(rows: Row[], query: string): Row[] {
  const lowerQuery = query.toLowerCase();
  const digits = phoneDigits(query);
  const includesDigits = (phone: string) => digits && phone.replace(/\D/g, '').includes(digits);
  return rows.filter(
    ({ name, phone }) =>
      (name ?? '').toLowerCase().includes(lowerQuery) ||
      (phone && (phone.includes(query) || includesDigits(phone))),
  );
}

export function paginateCustomers<Row>(rows: Row[], wanted: number): CustomerPage<Row> {
  const total_pages = Math.max(1, Math.ceil(rows.length / PAGE_SIZE));
  const page = Math.min(Math.max(1, wanted), total_pages);
  return { customers: rows.slice((page - 1) * PAGE_SIZE, page * PAGE_SIZE), page, total_pages };
}

function sumForCustomer(id: number, records: Record<string, unknown>[], field: string): number {
  return records.reduce(
    (sum, record) => sum + (record.customer_id === id ? Number(record[field]) || 0 : 0),
    0,
  );
}

/**
 * The server's rows lack the records that this till has not sent yet, so they are added here. If only the
 * answer to an upload was lost, such a record counts twice. So unsent sales count only against the customer's
 * limit, and unsent repayments only lower the debt to pay. Otherwise the customer might have to pay twice.
 */
export function addUnsentSales(buyers: Buyer[], sales: Record<string, unknown>[]): Buyer[] {
  return buyers.map((buyer) => {
    const unsent = sumForCustomer(buyer.id, sales, 'debt_amount');
    return {
      ...buyer,
      total_debt: roundToHundredths((Number(buyer.total_debt) || 0) + unsent),
      available: roundToHundredths((Number(buyer.available) || 0) - unsent),
    };
  });
}

export function subtractUnsentRepayments(debtors: Debtor[], payments: Record<string, unknown>[]): Debtor[] {
  return debtors
    .map((debtor) => ({
      ...debtor,
      current_debt: roundToHundredths(
        (Number(debtor.current_debt) || 0) - sumForCustomer(debtor.id, payments, 'amount'),
      ),
    }))
    .filter(({ current_debt }) => current_debt > 0);
}
