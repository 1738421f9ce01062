import { inTurns } from '../../records/long-list.ts';
import type { LoyaltyMember } from '../../records/people.ts';
import { phoneDigits } from '../../records/phone.ts';
import type { IpcResult } from '../../records/result.ts';
import { unsentEffects } from '../balances.ts';
import { afterOthers } from '../catalogue-writes.ts';
import {
  addInList,
  appendToList,
  clearListInTurns,
  countList,
  type Entry,
  findInList,
  membersInForce,
  searchList,
  setInList,
} from '../lists.ts';
import { asText, isCode, isListed, sift, type Unusable, unusable } from '../odd-rows.ts';
import { change, putSetting, type Store } from '../store.ts';
import { fold, phoneKey, wordsOf } from '../words.ts';

/**
 * Replaces the members; the balances then count the bonuses of sales that the server does not have yet. The new
 * list grows unseen, portion by portion, while the till sells with the old one. If the server books a sale
 * meanwhile, the old list stays, because the new list may have the balance from before this sale.
 */
export function syncLoyaltyMembers(
  db: Store,
  members: LoyaltyMember[],
): Promise<IpcResult & Unusable & { count: number }> {
  const { balanceChanges } = db;
  return afterOthers(db, async () => {
    const { rows, odd } = sift(members, (row) => isListed(row) && isCode(row.card_code) && isCode(row.phone));
    const old = membersInForce(db);
    const next = old === 'member' ? 'member_b' : 'member';
    // What a run that was cut short has left.
    await clearListInTurns(db, next);
    for await (const some of inTurns(rows))
      change(db, () => appendToList(db, next, some.map(toEntry)), false);
    if (balanceChanges !== db.balanceChanges) {
      await clearListInTurns(db, next);
      return { success: false, count: 0, error: 'Список участников лояльности устарел' };
    }
    change(db, () => {
      for (const [id, bonus] of unsentEffects(db, 'member')) addInList(db, next, id, 'balance', bonus);
      putSetting(db, 'members', next);
    });
    await clearListInTurns(db, old);
    return { success: true, count: rows.length, ...unusable(odd) };
  });
}

function toEntry(member: LoyaltyMember): Entry {
  const card_code = asText(member.card_code);
  const phone = asText(member.phone);
  const key = phoneKey(phone);
  return {
    id: member.id,
    code: card_code,
    phone: key,
    words: fold([member.name, phone, key, card_code].join(' ')),
    record: { ...member, card_code, phone, balance: Number(member.balance) || 0 },
  };
}

/** By phone, name or card; the empty text finds all. */
export function searchLoyaltyMembers(db: Store, query: string, limit = 30): LoyaltyMember[] {
  const search = (words: string[]) => searchList<LoyaltyMember>(db, membersInForce(db), words, limit);
  const digits = phoneDigits(query);
  if (!digits) return search(wordsOf(query));
  // Looked for one by one, the groups of a number also stand in a stranger's.
  const found = search([digits]);
  return found.length > 0 ? found : search([query.trim()]);
}

/** By card code, or by the ten digits of the phone number. */
export function getLoyaltyMemberByCode(db: Store, code: string): LoyaltyMember | null {
  return (
    findInList(db, membersInForce(db), 'code', code) ?? findInList(db, membersInForce(db), 'phone', code)
  );
}

export function getLoyaltyMemberById(db: Store, memberId: number): LoyaltyMember | null {
  return findInList(db, membersInForce(db), 'id', memberId);
}

/** `balance` is what the server reported after a sale; it knows nothing of the sales that still wait here. */
export function setLoyaltyMemberBalanceLocal(db: Store, memberId: number, balance: number): IpcResult {
  db.balanceChanges++;
  const unsent = unsentEffects(db, 'member').get(memberId) ?? 0;
  setInList(db, membersInForce(db), memberId, 'balance', Math.round((balance + unsent) * 100) / 100);
  return { success: true };
}

export function getLoyaltyMembersCount(db: Store): number {
  return countList(db, membersInForce(db));
}
