import type { LoyaltyMember } from '../../records/people.ts';
import type { IpcResult } from '../../records/result.ts';
import type { Store } from '../store.ts';

/** Replaces the members; the balances then count the bonuses of sales that the server does not have yet. */
export function syncLoyaltyMembers(_db: Store, _members: LoyaltyMember[]): IpcResult & { count: number } {
  throw new Error('not built');
}

/** By phone, name or card; the empty text finds all. */
export function searchLoyaltyMembers(_db: Store, _query: string, _limit?: number): LoyaltyMember[] {
  throw new Error('not built');
}

/** By card code, or by the ten digits of the phone number. */
export function getLoyaltyMemberByCode(_db: Store, _code: string): LoyaltyMember | null {
  throw new Error('not built');
}

export function getLoyaltyMemberById(_db: Store, _memberId: number): LoyaltyMember | null {
  throw new Error('not built');
}

export function setLoyaltyMemberBalanceLocal(_db: Store, _memberId: number, _balance: number): IpcResult {
  throw new Error('not built');
}

export function getLoyaltyMembersCount(_db: Store): number {
  throw new Error('not built');
}
