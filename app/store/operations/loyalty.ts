import { readInBatches } from '../../records/long-list.ts';
import type { LoyaltyMember } from '../../records/people.ts';
import { phoneDigits } from '../../records/phone.ts';
import type { IpcResult } from '../../records/result.ts';
import { unsentBalanceChanges } from '../balances.ts';
import { queueCatalogueWork } from '../catalogue-writes.ts';
import {
  addToListField,
  appendToList,
  clearListInSteps,
  countListEntries,
  currentMemberList,
  findInList,
  type ListEntry,
  searchList,
  setListField,
} from '../lists.ts';
import { lastTenDigits, searchWordsOf, toSearchText } from '../search-words.ts';
import { inTransaction, putSetting, type Store } from '../store.ts';
import {
  asTextOrNull,
  isListRow,
  isTextColumnValue,
  selectUsableRows,
  type UnusableField,
  unusableField,
} from '../unusable-rows.ts';

/**
 * Replaces the list of members, and subtracts the bonuses that unsent sales have spent. The new list is
 * written in steps, while the till still uses the old one. If the server books a sale meanwhile, the old list
 * stays, because the new one may have the balance from before this sale.
 */
export function syncLoyaltyMembers(
  db: Store,
  members: LoyaltyMember[],
): Promise<IpcResult & UnusableField & { count: number }> {
  const { balanceChanges } = db;
  return queueCatalogueWork(db, async () => {
    const { rows, unusable } = selectUsableRows(
      members,
      (row) => isListRow(row) && isTextColumnValue(row.card_code) && isTextColumnValue(row.phone),
    );
    const old = currentMemberList(db);
    const next = old === 'member' ? 'member_b' : 'member';
    // An earlier run may have been interrupted and may have left rows here.
    await clearListInSteps(db, next);
    for await (const chunk of readInBatches(rows))
      inTransaction(db, () => appendToList(db, next, chunk.map(toMemberEntry)), false);
    if (balanceChanges !== db.balanceChanges) {
      await clearListInSteps(db, next);
      return { success: false, count: 0, error: 'Список участников лояльности устарел' };
    }
    inTransaction(db, () => {
      for (const [id, bonus] of unsentBalanceChanges(db, 'member'))
        addToListField(db, next, id, 'balance', bonus);
      putSetting(db, 'members', next);
    });
    await clearListInSteps(db, old);
    return { success: true, count: rows.length, ...unusableField(unusable) };
  });
}

function toMemberEntry(member: LoyaltyMember): ListEntry {
  const card_code = asTextOrNull(member.card_code);
  const phone = asTextOrNull(member.phone);
  const digits = lastTenDigits(phone);
  return {
    id: member.id,
    code: card_code,
    phone: digits,
    words: toSearchText([member.name, phone, digits, card_code].join(' ')),
    record: { ...member, card_code, phone, balance: Number(member.balance) || 0 },
  };
}

/** Searches by phone, name or card code. An empty query matches all members. */
export function searchLoyaltyMembers(db: Store, query: string, limit = 30): LoyaltyMember[] {
  const searchMembers = (words: string[]) =>
    searchList<LoyaltyMember>(db, currentMemberList(db), words, limit);
  const digits = phoneDigits(query);
  if (!digits) return searchMembers(searchWordsOf(query));
  // The digits are searched as one number. Single groups, such as "701" and "23", also occur in other
  // people's numbers.
  const found = searchMembers([digits]);
  return found.length > 0 ? found : searchMembers([query.trim()]);
}

/** Finds a member by the card code or by the last ten digits of the phone number. */
export function getLoyaltyMemberByCode(db: Store, code: string): LoyaltyMember | null {
  return (
    findInList(db, currentMemberList(db), 'code', code) ??
    findInList(db, currentMemberList(db), 'phone', code)
  );
}

export function getLoyaltyMemberById(db: Store, memberId: number): LoyaltyMember | null {
  return findInList(db, currentMemberList(db), 'id', memberId);
}

/**
 * `balance` comes from the server after a sale. It does not include the bonuses that unsent sales have spent.
 */
export function setLoyaltyMemberBalanceLocal(db: Store, memberId: number, balance: number): IpcResult {
  db.balanceChanges++;
  const unsent = unsentBalanceChanges(db, 'member').get(memberId) ?? 0;
  setListField(db, currentMemberList(db), memberId, 'balance', Math.round((balance + unsent) * 100) / 100);
  return { success: true };
}

export function getLoyaltyMembersCount(db: Store): number {
  return countListEntries(db, currentMemberList(db));
}
