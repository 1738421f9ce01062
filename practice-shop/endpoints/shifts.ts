/*
 * Runs a cashier's shift: opening, the interim report, cash put in or taken out, and closing.
 * Handlers that need an open shift go through requireShift, which the sale, refund and repayment
 * endpoints use too, so they all refuse in the same way. The money figures come from shiftSums,
 * worked out again for each request. Closing stores them as a summary on the shift's row. Cash
 * movements are rows in cash_operations, which are also what the repeat and salary checks read.
 */
import type { DatabaseSync } from 'node:sqlite';
import { fiscalShiftTimer, isOfdEnabled } from '../fiscal.ts';
import { type CashierCall, routesForCashiers } from '../guards.ts';
import { jsonAnswer, type Routes, refuse } from '../http.ts';
import { idempotent } from '../idempotent.ts';
import { parkedReceipts } from '../parked-receipts.ts';
import { shiftSums } from '../shift-sums.ts';
import { findOpenShift, openShift, type Shift } from '../shifts.ts';
import { shopTime } from '../shop-time.ts';

const RECENT_CLOSE_MS = 3 * 3600_000;

/** The cashier's open shift. Refuses the request if this shift is open on another register. */
function shiftAtThisRegister({ db, session }: CashierCall): Shift | null {
  const shift = findOpenShift(db, { cashier: session.cashier_id });
  // A session without a register skips this check and gets the shift wherever it is open.
  if (shift && session.register_id && shift.register_id !== session.register_id) {
    refuse(409, `У вас уже открыта смена на другой кассе: ${shift.register_name}`);
  }
  return shift;
}

/**
 * Never returns null, so callers can use the shift at once. No open shift gives 400, while one on
 * another register has already been refused with 409.
 */
export function requireShift(call: CashierCall): Shift {
  return shiftAtThisRegister(call) ?? refuse(400, 'Нет открытой смены');
}

function shiftForPage(db: DatabaseSync, shift: Shift): object {
  const { expected_cash, is_empty } = shiftSums(db, shift);
  // A fraction, not whole hours: 90 minutes give 1.5.
  const opened_hours_ago = (Date.now() - Date.parse(shift.opened_at)) / 3600_000;
  return { ...shift, opened_hours_ago, expected_cash, is_empty };
}

function currentShift(call: CashierCall): object {
  const shift = shiftAtThisRegister(call);
  // Having no shift is a normal answer here, not an error, because the page has to be able to
  // offer opening one.
  if (!shift) return { success: true, shift: null, ...recentShiftClosing(call) };
  return { success: true, shift: shiftForPage(call.db, shift) };
}

/** If the cashier closed a shift here in the last 3 hours, the till asks before it opens the next one. */
function recentShiftClosing({ db, settings, session }: CashierCall): object {
  // max() gives one row even when no shift matches, and `at` is then null. It compares text, which
  // works because closeShift writes ISO times in UTC that sort by date. A session without a
  // register matches no row.
  const closedAt = db
    .prepare('SELECT max(closed_at) AS at FROM shifts WHERE cashier_id = ? AND register_id = ?')
    .get(session.cashier_id, session.register_id)?.at as string | null;
  const ago = closedAt ? Date.now() - Date.parse(closedAt) : Number.POSITIVE_INFINITY;
  if (!closedAt || ago > RECENT_CLOSE_MS) return {};
  // Whole minutes, rounded down: 125 seconds give 2.
  return { recent_close: { closed_at: shopTime(closedAt, settings), minutes_ago: Math.floor(ago / 60_000) } };
}

function openNewShift({ db, session, body }: CashierCall): object {
  // A session may have been started without a register, but a shift can't be opened without one.
  const register = session.register_id ?? refuse(400, 'Касса не выбрана');
  const shift = openShift(db, {
    cashier: session.cashier_id,
    register,
    cash: Number(body.opening_cash) || 0,
  });
  return { success: true, shift: shiftForPage(db, shift) };
}

function xReport(call: CashierCall): object {
  const { db, settings } = call;
  if (!settings.pos_allow_x_report) refuse(403, 'X-отчёт отключён в настройках магазина');
  const shift = requireShift(call);
  // `cash` collects whatever shiftSums returns besides sales and refunds, such as cash_in and
  // expected_cash.
  const { sales, refunds, ...cash } = shiftSums(db, shift);
  return {
    success: true,
    report: {
      shift: { register_name: shift.register_name, opened_at: shift.opened_at },
      cashier: { name: shift.cashier_name },
      generated_at: new Date().toISOString(),
      sales: { ...sales, split_bank_accounts: settings.split_bank_accounts },
      refunds,
      cash: {
        opening_cash: shift.opening_cash,
        sales_cash: sales.cash,
        cash_in: cash.cash_in,
        debt_payments_cash: cash.debt_payments_cash,
        cash_out: cash.cash_out,
        refunds_cash: refunds.cash,
        expected_cash: cash.expected_cash,
      },
    },
  };
}

function ofdTimer(call: CashierCall): object {
  // Uses findOpenShift and not requireShift, so a missing shift or one on another register does
  // not cause a refusal. Without a shift, or with the OFD turned off, the timer is null.
  const shift = findOpenShift(call.db, { cashier: call.session.cashier_id });
  const timer = shift && isOfdEnabled(call.settings) ? fiscalShiftTimer(call.db, shift.id) : null;
  return { timer: timer && { ...timer, warn_seconds: 3 * 3600 } };
}

/**
 * All refusals come before the UPDATE, so a shift that can't be closed yet stays as it was. The
 * counted cash matters only if the shift has operations and the shop doesn't fill in the closing
 * cash itself.
 */
function closeShift(call: CashierCall): object {
  const { db, settings, body } = call;
  const shift = requireShift(call);
  const { sales, refunds, ...cash } = shiftSums(db, shift);
  // The lines of the parked receipts are left out, since this list only goes into the refusal.
  const pending = parkedReceipts(db, shift.id).map(({ items, ...receipt }) => ({
    ...receipt,
    created_at: shopTime(receipt.created_at, settings),
  }));
  if (pending.length) {
    refuse(400, 'Есть отложенные чеки. Завершите или удалите их.', { code: 'PENDING_RECEIPTS', pending });
  }
  const counted = Number(body.closing_cash) || 0;
  // `expect_empty` is what the till assumed about the shift. If an operation was booked since, the
  // cash has to be counted after all. In the opposite case, a count above 0 for a shift without
  // operations is refused, while a count of 0 passes.
  if (body.expect_empty && !cash.is_empty) {
    refuse(409, 'В смене появились операции — пересчитайте наличные', { code: 'SHIFT_NOT_EMPTY' });
  }
  if (!body.expect_empty && cash.is_empty && counted > 0) {
    refuse(409, 'В смене не было ни одной операции — пересчитывать не нужно', { code: 'SHIFT_EMPTY' });
  }
  // The `||` binds first: with automatic closing or an empty shift the expected cash is taken,
  // otherwise the counted cash. Expected 52000 and counted 51500 give a difference of -500; where
  // the expected cash is taken the difference is 0.
  const closing_cash = settings.pos_auto_closing_cash || cash.is_empty ? cash.expected_cash : counted;
  // The figures are frozen here as JSON and go to the till in the same form. closed_at is set
  // once, so the column and the summary hold the same time. Banks become keys by name, so two
  // entries of the same name would leave just the last.
  const summary = {
    register_name: shift.register_name,
    opened_at: shift.opened_at,
    closed_at: new Date().toISOString(),
    sales_count: sales.count,
    total_sales: sales.total,
    total_refunds: refunds.total,
    sales_cash: sales.cash,
    sales_card: sales.card,
    sales_debt: sales.debt,
    sales_by_bank: Object.fromEntries(sales.by_bank.map(({ name, ...sum }) => [name, sum])),
    opening_cash: shift.opening_cash,
    cash_in: cash.cash_in,
    debt_payments_cash: cash.debt_payments_cash,
    cash_out: cash.cash_out,
    refunds_cash: refunds.cash,
    expected_cash: cash.expected_cash,
    closing_cash,
    cash_difference: closing_cash - cash.expected_cash,
  };
  db.prepare(
    'UPDATE shifts SET closed_at = ?, closing_cash = ?, bill_counts = ?, comment = ?, summary = ? WHERE id = ?',
  ).run(
    summary.closed_at,
    closing_cash,
    JSON.stringify(body.bill_counts ?? {}),
    String(body.comment ?? ''),
    JSON.stringify(summary),
    shift.id,
  );
  // The shift is already closed in the shop's database at this point. The message is added to a
  // successful answer and doesn't undo anything.
  const notReported = isOfdEnabled(settings) && !settings.ofd_reachable;
  return {
    success: true,
    shift_summary: summary,
    ...(notReported && { ofd_zreport_error: 'ОФД не отвечает: смена в ОФД осталась открытой' }),
  };
}

/** A salary is recognised by this comment, no matter in which window the money was taken out. */
const SALARY_COMMENT = 'Заработная плата';

function cashOperations(db: DatabaseSync, shiftId: number) {
  return db
    .prepare('SELECT type, comment, amount, created_at FROM cash_operations WHERE shift_id = ? ORDER BY id')
    .all(shiftId) as { type: string; comment: string; amount: number; created_at: string }[];
}

/**
 * Builds the handler for one direction. The order of checks matters: a repeat is recognised before
 * the salary check, so a resent salary request is answered as a duplicate and not refused as a
 * second salary.
 */
const moveCash = (type: 'cash_in' | 'cash_out') => (call: CashierCall) => {
  const { db, settings, body } = call;
  const shift = requireShift(call);
  const amount = Number(body.amount);
  const comment = String(body.comment ?? '');
  if (!(amount > 0)) refuse(400, 'Неверная сумма');
  // A salary step is let through even when cash operations are turned off in the settings.
  if (!settings.pos_allow_cash_operations && !body.salary_step) {
    refuse(403, 'Внесение и изъятие отключены в настройках магазина');
  }
  // After a lost answer, the till sends the same request again. So the same operation within two minutes is
  // booked only once.
  const earlier = cashOperations(db, shift.id).filter((operation) => operation.type === type);
  const justNow = Date.now() - 120_000;
  // Amount and comment must both be equal, and `earlier` holds just the same type. The purpose is
  // not compared. A repeat gets no payment number in its answer.
  const repeated = earlier.some(
    (operation) =>
      operation.amount === amount &&
      operation.comment === comment &&
      Date.parse(operation.created_at) > justNow,
  );
  if (repeated) return { success: true, duplicate: true };
  // Searches the whole shift, without the two-minute window, and finds the salary text anywhere in
  // a comment.
  const salaryOperation =
    body.salary_step && earlier.find((operation) => operation.comment.includes(SALARY_COMMENT));
  if (salaryOperation) {
    refuse(409, 'Зарплата уже изъята в этой смене', {
      salary_already_taken: true,
      existing_amount: salaryOperation.amount,
    });
  }
  const { expected_cash } = shiftSums(db, shift);
  // Taking out exactly the expected cash is allowed, and a salary step is not held to this limit.
  if (type === 'cash_out' && !body.salary_step && amount > expected_cash) {
    refuse(400, `В кассе по расчёту только ${expected_cash} ₸`);
  }
  const { lastInsertRowid } = db
    .prepare(
      `INSERT INTO cash_operations (shift_id, type, amount, comment, purpose_id, created_at)
       VALUES (?, ?, ?, ?, ?, ?)`,
    )
    .run(shift.id, type, amount, comment, body.purpose_id ?? null, new Date().toISOString());
  // The number is built from the new row's id, for example ПКО-17 for cash put in.
  return { success: true, payment_number: `${type === 'cash_in' ? 'ПКО' : 'РКО'}-${lastInsertRowid}` };
};

export const shiftRoutes: Routes = routesForCashiers({
  'GET /api/shift/current': currentShift,
  'POST /api/shift/open': openNewShift,
  'GET /api/shift/x-report': xReport,
  'GET /api/shift/ofd-timer': ofdTimer,
  'POST /api/shift/close': idempotent(closeShift),
  'POST /api/shift/cash-in': moveCash('cash_in'),
  'POST /api/shift/cash-out': moveCash('cash_out'),
  'GET /api/shift/:id': ({ db, session, params }) => {
    // A shift of another cashier gets the same 404 as one that doesn't exist.
    const own = db
      .prepare('SELECT 1 FROM shifts WHERE id = ? AND cashier_id = ?')
      .get(Number(params.id), session.cashier_id);
    return own
      ? { success: true, operations: cashOperations(db, Number(params.id)) }
      : jsonAnswer({ success: false, error: 'Смена не найдена' }, 404);
  },
  'GET /api/payment-purposes': ({ db }) => ({
    success: true,
    purposes: db.prepare('SELECT id, name FROM payment_purposes ORDER BY id').all(),
  }),
});
