import type { LoyaltyMember } from '../../records/people.ts';
import type { IpcResult } from '../../records/result.ts';
import { unsentEffects } from '../balances.ts';
import { countList, findInList, replaceList, searchList, setInList } from '../lists.ts';
import { change, type Store } from '../store.ts';
import { fold, phoneKey, wordsOf } from '../words.ts';

/** Replaces the members; the balances then count the bonuses of sales that the server does not have yet. */
export function syncLoyaltyMembers(db: Store, members: LoyaltyMember[]): IpcResult & { count: number } {
  change(db, () => {
    const unsent = unsentEffects(db, 'member');
    const entries = members.map((member) => ({
      id: member.id,
      code: member.card_code,
      phone: phoneKey(member.phone),
      words: fold(
        `${member.name} ${member.phone ?? ''} ${phoneKey(member.phone) ?? ''} ${member.card_code ?? ''}`,
      ),
      record: { ...member, balance: (Number(member.balance) || 0) + (unsent.get(member.id) ?? 0) },
    }));
    replaceList(db, 'member', entries);
  });
  return { success: true, count: members.length };
}

/** By phone, name or card; the empty text finds all. */
export function searchLoyaltyMembers(db: Store, query: string, limit = 30): LoyaltyMember[] {
  return searchList(db, 'member', wordsOf(query), limit);
}

/** By card code, or by the ten digits of the phone number. */
export function getLoyaltyMemberByCode(db: Store, code: string): LoyaltyMember | null {
  return findInList(db, 'member', 'code', code) ?? findInList(db, 'member', 'phone', code);
}

export function getLoyaltyMemberById(db: Store, memberId: number): LoyaltyMember | null {
  return findInList(db, 'member', 'id', memberId);
}

/** `balance` is what the server reported after a sale. */
export function setLoyaltyMemberBalanceLocal(db: Store, memberId: number, balance: number): IpcResult {
  setInList(db, 'member', memberId, 'balance', balance);
  return { success: true };
}

export function getLoyaltyMembersCount(db: Store): number {
  return countList(db, 'member');
}
