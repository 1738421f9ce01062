/*
 * Lets a cashier look up loyalty members by card code, phone or name, and register new ones.
 * Lookups load the whole member table and filter it in memory, and phones are compared through
 * lastTenDigits on both sides, so the way a number was typed matters less. The three handlers
 * check the settings first and refuse with 409 while the programme is off.
 */
import type { DatabaseSync } from 'node:sqlite';
import type { LoyaltyMember } from '../../app/records/people.ts';
import { lastTenDigits, toSearchText } from '../../app/store/search-words.ts';
import { ean13 } from '../goods/codes.ts';
import { type CashierCall, routesForCashiers } from '../guards.ts';
import { type Routes, refuse } from '../http.ts';
import { idempotent } from '../idempotent.ts';

function allMembers(db: DatabaseSync): LoyaltyMember[] {
  return db.prepare('SELECT * FROM loyalty_members ORDER BY name').all() as unknown as LoyaltyMember[];
}

function requireLoyaltyProgramme({ settings }: CashierCall): void {
  if (!settings.loyalty.enabled) refuse(409, 'Программа лояльности выключена');
}

function searchMembers(call: CashierCall): object {
  requireLoyaltyProgramme(call);
  const { db, settings, query } = call;
  const text = toSearchText(query.get('q') ?? '').trim();
  const phone = lastTenDigits(text);
  const isExact = (member: LoyaltyMember) =>
    member.card_code === text || (phone !== null && lastTenDigits(member.phone) === phone);
  // With `cashier_exact_only` a cashier can't browse the members. The search finds only the member whose
  // whole card code or phone number was given.
  if (settings.loyalty.cashier_exact_only) {
    // An empty query gives an empty list here, whereas in the open search below it matches
    // everyone.
    return { success: true, members: text ? allMembers(db).filter(isExact).slice(0, 1) : [], pages: 1 };
  }
  const digits = text.replace(/\D/g, '');
  // The check on `digits` is needed because every string includes the empty string: without it, a
  // search by letters alone would match every member who has a phone or a card code.
  const found = allMembers(db).filter(
    (member) =>
      isExact(member) ||
      toSearchText(member.name).includes(text) ||
      (digits && (member.phone?.replace(/\D/g, '').includes(digits) || member.card_code?.includes(digits))),
  );
  // Missing, non-numeric and zero values fall back to the defaults. With 45 matches, size 20 and
  // page 3, the slice is 40 to 60 and returns the last 5 members, and `pages` is 3. No matches
  // still count as one page.
  const size = Number(query.get('page_size')) || 20;
  const page = Number(query.get('page')) || 1;
  return {
    success: true,
    members: found.slice((page - 1) * size, page * size),
    pages: Math.max(1, Math.ceil(found.length / size)),
  };
}

function createMember(call: CashierCall): object {
  requireLoyaltyProgramme(call);
  const { db, settings, body } = call;
  const name = String(body.name ?? '').trim();
  const phone = lastTenDigits(String(body.phone ?? ''));
  if (!name || !phone) refuse(400, 'Укажите имя и телефон клиента');
  const existing = allMembers(db).find((member) => lastTenDigits(member.phone) === phone);
  if (existing) refuse(409, `Телефон уже у клиента ${existing.name}`, { code: 'PHONE_DUPLICATE', existing });
  // On an empty table max(id) is null, and null + 1 is 1 in JavaScript, so the first card is built
  // from 990000000001. After id 41 it is 990000000042: twelve digits, to which an EAN-13 code adds
  // its check digit.
  const { last } = db.prepare('SELECT max(id) AS last FROM loyalty_members').get() as { last: number };
  const { default_discount_percent, default_bonus_percent } = settings.loyalty;
  const { lastInsertRowid } = db
    .prepare(
      `INSERT INTO loyalty_members (card_code, name, phone, discount_percent, bonus_percent)
       VALUES (?, ?, ?, ?, ?)`,
    )
    .run(
      ean13(`990${String(last + 1).padStart(9, '0')}`),
      name,
      `+7${phone}`,
      default_discount_percent,
      default_bonus_percent,
    );
  const member = db.prepare('SELECT * FROM loyalty_members WHERE id = ?').get(lastInsertRowid);
  return { success: true, member };
}

export const loyaltyRoutes: Routes = routesForCashiers({
  'GET /api/pos/loyalty/by-code': (call) => {
    requireLoyaltyProgramme(call);
    const code = call.query.get('code');
    const member = allMembers(call.db).find(({ card_code }) => card_code === code);
    return member ? { success: true, member } : refuse(404, 'Карта клиента не найдена');
  },
  'GET /api/pos/loyalty/search': searchMembers,
  'POST /api/pos/loyalty/members': idempotent(createMember),
});
