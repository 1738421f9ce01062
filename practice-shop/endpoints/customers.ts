/*
 * Lets cashiers search customers, list debtors, and add a customer after a check for similar
 * names. Searches load all customers and filter them in JavaScript, so that names and queries pass
 * through the same `toSearchText`. `customersPage` serves both lists, with a different selection
 * and entry shape for each, and `findSimilarNames` serves both the duplicate check and the
 * creation.
 */
import type { Customer } from '../../app/records/people.ts';
import { phoneDigits } from '../../app/records/phone.ts';
import { roundToHundredths } from '../../app/renderer/pos/lib/money.ts';
import { searchWordsOf, toSearchText } from '../../app/store/search-words.ts';
import { type CashierCall, routesForCashiers } from '../guards.ts';
import { type Routes, refuse } from '../http.ts';
import { idempotent } from '../idempotent.ts';
import { DEFAULT_DEBT_LIMIT } from '../open-debts.ts';

function allCustomers({ db }: CashierCall): Customer[] {
  return db.prepare('SELECT * FROM customers ORDER BY name, id').all() as unknown as Customer[];
}

function customersPage(
  { query }: CashierCall,
  customers: Customer[],
  toEntry: (customer: Customer) => object,
): object {
  const text = toSearchText(query.get('q') ?? '').trim();
  // A query without digits must skip the phone test, because an empty string is found in every
  // phone number.
  const digits = phoneDigits(text);
  const found = customers.filter(
    ({ name, phone }) =>
      toSearchText(name).includes(text) || (digits && phone?.replace(/\D/g, '').includes(digits)),
  );
  // Out-of-range pages are moved to the nearest real one. With 45 customers and a size of 20 there
  // are 3 pages, so page 9 becomes page 3 and shows the last five. An empty result still counts as
  // one page.
  const size = Math.max(1, Number(query.get('page_size')) || 20);
  const total_pages = Math.max(1, Math.ceil(found.length / size));
  const page = Math.min(total_pages, Math.max(1, Number(query.get('page')) || 1));
  return {
    success: true,
    customers: found.slice((page - 1) * size, page * size).map(toEntry),
    page,
    total_pages,
  };
}

/**
 * A limit of 0 is kept, and only a missing one takes the default. `available` goes below zero when
 * the debt exceeds the limit: 5000 − 6000 gives −1000.
 */
function customerWithLimit({ id, name, phone, current_debt, debt_limit, debt_blocked }: Customer): object {
  const limit = debt_limit ?? DEFAULT_DEBT_LIMIT;
  return {
    id,
    name,
    phone,
    total_debt: current_debt,
    debt_limit: limit,
    debt_blocked: Boolean(debt_blocked),
    available: roundToHundredths(limit - current_debt),
  };
}

/**
 * Finds customers by their names. Each word of `name` must be the beginning of a word in the customer's name.
 */
function findSimilarNames(call: CashierCall, name: string) {
  const words = searchWordsOf(name);
  const matches = allCustomers(call)
    .filter((other) => words.every((word) => searchWordsOf(other.name).some((own) => own.startsWith(word))))
    .map(({ id, name, current_debt }) => ({ id, name, total_debt: current_debt }));
  // The exact match is left out of `similar` by identity, so a second customer with the same name
  // still appears there.
  const exact = matches.find((other) => toSearchText(other.name) === toSearchText(name)) ?? null;
  return { exact, similar: matches.filter((other) => other !== exact).slice(0, 5) };
}

function createCustomer(call: CashierCall): object {
  const name = String(call.body.name ?? '').trim();
  if (!name) refuse(400, 'Укажите имя клиента');
  const { exact, similar } = findSimilarNames(call, name);
  // The refusal carries the matches, so the till can show them. A request with `force` skips it.
  if (!call.body.force && (exact || similar.length > 0)) {
    const match_type = exact ? 'exact' : 'similar';
    refuse(409, 'Такой клиент уже есть', { code: 'duplicate_name', match_type, existing: exact, similar });
  }
  const { lastInsertRowid } = call.db.prepare('INSERT INTO customers (name) VALUES (?)').run(name);
  return { success: true, id: Number(lastInsertRowid) };
}

export const customerRoutes: Routes = routesForCashiers({
  'GET /api/pos/customers/search': (call) => customersPage(call, allCustomers(call), customerWithLimit),
  'GET /api/customers/with-debt': (call) =>
    customersPage(
      call,
      allCustomers(call).filter(({ current_debt }) => current_debt > 0),
      ({ id, name, phone, current_debt }) => ({ id, name, phone, current_debt }),
    ),
  'GET /api/customers/check-duplicate': (call) =>
    findSimilarNames(call, (call.query.get('name') ?? '').trim()),
  'POST /api/customers/create': idempotent(createCustomer),
});
