/** Finds members on the server or, if it gives no usable answer, in the local database. */
import type { LoyaltyMember } from '../../../../records/people.ts';
import { askServer, type Reply, type RequestOptions } from '../../lib/server.ts';
import { reloadUnsentSpends, withoutUnsentSpends } from './unsent-spends.ts';

const CARD_TIMEOUT_MS = 4000;
const SEARCH_TIMEOUT_MS = 5000;
/**
 * Sent to the server as `page_size` and also used to cut the local list, so pages are equally long
 * from both sources.
 */
const LOY_PAGE_SIZE = 20;
const MAX_LOCAL_MEMBERS = 1000;

export interface MemberSearchResult {
  /** Undefined when neither the server nor the local database has answered. */
  members?: LoyaltyMember[];
  /**
   * Set only by `findMemberPage`. For local results it can be lower than the page that was asked
   * for.
   */
  page?: number;
  pages?: number;
  /** Why there are no members, for example because the shop has switched the loyalty programme off. */
  refusal?: string;
}

type MemberAnswer = { member: LoyaltyMember; members: LoyaltyMember[]; pages: number };

/**
 * Returns null when the till is offline, which sends the callers to the local database. Members in
 * a reply pass through `withoutUnsentSpends`, so the unsent spends are reloaded before the
 * request. A reply may lack `member` or `members`, and the missing one stays undefined.
 */
async function askLoyaltyServer(
  endpoint: string,
  query: Record<string, string>,
  options: RequestOptions,
): Promise<Reply<MemberAnswer> | null> {
  await reloadUnsentSpends();
  if (!isOnline) return null;
  const path = `/api/pos/loyalty/${endpoint}?${new URLSearchParams(query)}`;
  const reply = await askServer<MemberAnswer>(path, options);
  const { member, members } = reply.answer;
  const answer = {
    ...reply.answer,
    member: member && withoutUnsentSpends(member),
    members: members?.map(withoutUnsentSpends),
  };
  return { ...reply, answer };
}

const refusalOf = ({ answer }: Reply) => ({ refusal: answer.error || 'Программа лояльности выключена' });

/** Null when the local database has no such member. Undefined when it can't be asked. */
async function findInLocalCopy(key: string): Promise<LoyaltyMember | null | undefined> {
  // A missing bridge and a failed call both give undefined, so neither is mistaken for "no such
  // member".
  return window.DesktopBridge?.getLoyaltyMemberByCodeOffline?.(key).catch(() => undefined);
}

export async function findMemberByCard(
  code: string,
): Promise<{ member?: LoyaltyMember | null; refusal?: string }> {
  const reply = await askLoyaltyServer('by-code', { code }, { timeoutMs: CARD_TIMEOUT_MS });
  if (reply?.ok && reply.answer.success) return { member: reply.answer.member };
  // A 404 is final, and the local database is not asked. Being offline or getting another unusable
  // reply leads to the local copy, except for 409, which carries a refusal.
  if (reply?.status === 404) return {};
  return reply?.status === 409 ? refusalOf(reply) : { member: await findInLocalCopy(code) };
}

export async function findMemberByExactKey(key: string, signal?: AbortSignal): Promise<MemberSearchResult> {
  const reply = await askLoyaltyServer('search', { q: key }, { timeoutMs: SEARCH_TIMEOUT_MS, signal });
  if (reply?.ok && reply.answer.success) return { members: (reply.answer.members ?? []).slice(0, 1) };
  if (reply?.status === 409) return refusalOf(reply);
  const member = await findInLocalCopy(key);
  // An empty list says that the member doesn't exist, while a result without `members` says that
  // nobody could answer.
  return member === undefined ? {} : { members: member ? [member] : [] };
}

export async function findMemberPage(
  text: string,
  wanted: number,
  signal?: AbortSignal,
): Promise<MemberSearchResult> {
  const query = { q: text, page: String(wanted), page_size: String(LOY_PAGE_SIZE) };
  const reply = await askLoyaltyServer('search', query, { timeoutMs: SEARCH_TIMEOUT_MS, signal });
  if (reply?.ok && reply.answer.success) {
    return { members: reply.answer.members ?? [], page: wanted, pages: reply.answer.pages || 1 };
  }
  if (reply?.status === 409) return refusalOf(reply);
  const all = await window.DesktopBridge?.searchLoyaltyMembersOffline?.(text, MAX_LOCAL_MEMBERS).catch(
    () => null,
  );
  if (!Array.isArray(all)) return {};
  const pages = Math.max(1, Math.ceil(all.length / LOY_PAGE_SIZE));
  // The local list arrives whole and is cut here. With 45 members there are 3 pages; a request for
  // page 5 is lowered to 3 and gets the last 5 members. Pages count from 1, and an empty list
  // still has one page.
  const page = Math.min(wanted, pages);
  return { members: all.slice((page - 1) * LOY_PAGE_SIZE, page * LOY_PAGE_SIZE), page, pages };
}
