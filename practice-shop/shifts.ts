import type { DatabaseSync } from 'node:sqlite';
import { refuse } from './http.ts';

export interface Shift {
  id: number;
  cashier_id: number;
  cashier_name: string;
  register_id: number;
  register_name: string;
  opened_at: string;
  opening_cash: number;
}

const SELECT_SHIFTS = `SELECT shifts.id, cashier_id, people.name AS cashier_name, register_id,
    registers.name AS register_name, opened_at, opening_cash
  FROM shifts JOIN people ON people.id = cashier_id JOIN registers ON registers.id = register_id`;

/** With `at`, also finds a shift that was closed after that time, for a record that arrives late. */
export function findOpenShift(
  db: DatabaseSync,
  owner: { cashier: number } | { register: number },
  at: string | null = null,
): Shift | null {
  const [column, id] = 'cashier' in owner ? ['cashier_id', owner.cashier] : ['register_id', owner.register];
  const sql = `${SELECT_SHIFTS} WHERE ${column} = ? AND (closed_at IS NULL OR closed_at > ?) ORDER BY opened_at`;
  return (db.prepare(sql).get(id, at) as Shift | undefined) ?? null;
}

/**
 * A cashier can have only one open shift, and a register too. So the money of two cashiers is never in the
 * same drawer.
 */
export function openShift(
  db: DatabaseSync,
  { cashier, register, cash = 0, at }: { cashier: number; register: number; cash?: number; at?: string },
): Shift {
  const cashierShift = findOpenShift(db, { cashier });
  if (cashierShift)
    refuse(409, `У вас уже есть открытая смена (${cashierShift.register_name})`, {
      code: 'SHIFT_ALREADY_OPEN',
    });
  const registerShift = findOpenShift(db, { register });
  if (registerShift) refuse(409, `На этой кассе уже открыта смена: ${registerShift.cashier_name}`);
  db.prepare('INSERT INTO shifts (cashier_id, register_id, opened_at, opening_cash) VALUES (?, ?, ?, ?)').run(
    cashier,
    register,
    at ?? new Date().toISOString(),
    cash,
  );
  return findOpenShift(db, { cashier })!;
}

/**
 * Finds the shift for a record that was made offline: the shift that was open on its register at that time,
 * because the money is in that drawer, or else the cashier's shift. If neither exists, the day began offline,
 * and the shift is opened now.
 */
export function findOrOpenShift(
  db: DatabaseSync,
  { cashier, register, at }: { cashier: number; register: number; at: string },
): Shift {
  const open = (register && findOpenShift(db, { register }, at)) || findOpenShift(db, { cashier }, at);
  if (open) return open;
  if (!register) refuse(409, 'Касса не указана, а смена кассира не открыта');
  return openShift(db, { cashier, register, at });
}
