/**
 * Finds a member in the list of all members. If the shop hides this list, the cashier needs the complete
 * phone number or the card.
 */
import type { LoyaltyMember } from '../../../../../records/people.ts';
import { makeElement } from '../../../../lib/elements.ts';
import { isProductCode } from '../../../lib/barcode.ts';
import { findById, setShown, setText } from '../../../lib/dom.ts';
import { setFieldText } from '../../../lib/fields.ts';
import { createLatestTracker } from '../../../lib/latest-tracker.ts';
import { isWindowOpen } from '../../../lib/windows.ts';
import { keyRun, searchScannedGoods } from '../../pos-keys/index.ts';
import { _loyExactKey, isLoyaltyCardCode, phoneDigitsOf } from '../codes.ts';
import { findMemberByExactKey, findMemberPage, type MemberSearchResult } from '../lookup.ts';
import { loyaltySelectByCode, loyaltySelectMember } from '../member.ts';
import { getLoyaltySettings } from '../receipt.ts';
import { moveScanToProductSearch, trimmedFieldText } from './fields.ts';
import { memberTile } from './member-tile.ts';

const SEARCH_FIELD = 'loySearchInput';
const TYPING_DELAY_MS = 250;

const nextSearch = createLatestTracker();
let _loySearchPage = 1;
let searchedText = '';
let _loySearchTimer: ReturnType<typeof setTimeout> | undefined;

export const isExactOnly = () => getLoyaltySettings()?.cashier_exact_only === true;

/** Ignores the answers that are still to come: they are not shown, and they choose no member. */
export function stopMemberSearch(): void {
  clearTimeout(_loySearchTimer);
  nextSearch();
}

export function startMemberSearch(): Promise<LoyaltyMember[]> {
  emptySearchField();
  findById('loyList')?.replaceChildren();
  return restartSearch();
}

function emptySearchField(): void {
  setFieldText(SEARCH_FIELD, '');
  setShown('loySearchClear', false);
}

function restartSearch(): Promise<LoyaltyMember[]> {
  clearTimeout(_loySearchTimer);
  _loySearchPage = 1;
  const text = trimmedFieldText(SEARCH_FIELD);
  // Otherwise a quick touch would choose a member of the last search.
  if (text !== searchedText) findById('loyList')?.replaceChildren();
  searchedText = text;
  return loyaltySearch(text);
}

export function onLoyaltySearchInput(text: string): void {
  clearTimeout(_loySearchTimer);
  setShown('loySearchClear', text !== '');
  if (isWindowOpen('loyaltyModal')) _loySearchTimer = setTimeout(restartSearch, TYPING_DELAY_MS);
}

export function clearLoyaltySearch(): void {
  emptySearchField();
  onLoyaltySearchInput('');
}

export async function onLoyaltySearchKeydown(event: KeyboardEvent): Promise<void> {
  if (event.key !== 'Enter') return;
  event.preventDefault();
  const text = trimmedFieldText(SEARCH_FIELD);
  // A scanner adds its code to the text in the field, and types in the current keyboard layout. So look for
  // the card in the typed keys, too.
  const { text: keys, textByKeyPosition } = keyRun();
  const card = [text, text.endsWith(keys) ? textByKeyPosition : ''].find(isLoyaltyCardCode);
  if (card) {
    clearTimeout(_loySearchTimer);
    emptySearchField();
    await loyaltySelectByCode(card);
    return;
  }
  if (moveScanToProductSearch(SEARCH_FIELD)) {
    // The members that were already found stay in the list, and a search that is running goes on.
    clearTimeout(_loySearchTimer);
    setShown('loySearchClear', trimmedFieldText(SEARCH_FIELD) !== '');
    return;
  }
  const found = await restartSearch();
  // Fast scans were recognised above, but some scanners are slow. So if no member was found, a text with a
  // valid check digit is taken for a product's code.
  if (found.length === 0 && isProductCode(textByKeyPosition) && !_loyExactKey(text))
    searchScannedGoods(textByKeyPosition);
  else if (found.length === 1 && isExactMatch(found[0]!, text)) loyaltySelectMember(found[0]);
}

/** Only the complete number counts. A number without one of its digits may belong to another customer. */
function isExactMatch({ phone }: LoyaltyMember, text: string): boolean {
  const key = _loyExactKey(text);
  return key !== null && (phoneDigitsOf(phone ?? '') ?? key) === key;
}

export function loyaltyGoPage(step: number): Promise<LoyaltyMember[]> {
  _loySearchPage = Math.max(1, _loySearchPage + step);
  return loyaltySearch(trimmedFieldText(SEARCH_FIELD));
}

/** Returns the members that it has shown. */
export async function loyaltySearch(text = ''): Promise<LoyaltyMember[]> {
  const isLatest = nextSearch();
  const found = await findMembers(text, isLatest.signal);
  if (!isLatest()) return [];
  const { members = [], page = 1, pages = 1 } = found;
  const message = makeElement('p', { className: 'loy-message' }, whyNobodyFound(found, text));
  const list = findById('loyList');
  list?.replaceChildren(...(members.length > 0 ? members.map(memberTile) : [message]));
  list?.scrollTo(0, 0);
  _loySearchPage = page;
  setShown('loyPager', members.length > 0 && pages > 1);
  setText('loyPageText', `${page} из ${pages}`);
  findById('loyPageBack')?.toggleAttribute('disabled', page <= 1);
  findById('loyPageOn')?.toggleAttribute('disabled', page >= pages);
  return members;
}

function findMembers(text: string, signal: AbortSignal): Promise<MemberSearchResult> | MemberSearchResult {
  if (!isExactOnly()) return findMemberPage(text, _loySearchPage, signal);
  const key = _loyExactKey(text);
  if (key) return findMemberByExactKey(key, signal);
  return {
    refusal: text
      ? 'Введите номер телефона полностью — 10 цифр после +7'
      : 'Введите номер телефона клиента полностью или отсканируйте его карту',
  };
}

function whyNobodyFound({ members, refusal }: MemberSearchResult, text: string): string {
  if (refusal) return refusal;
  if (!members) return 'Нет связи с сервером. Клиенты будут доступны после синхронизации кассы.';
  if (isExactOnly()) return 'Клиента с таким номером нет. Проверьте номер или заведите нового клиента.';
  return text
    ? 'Никого не нашли. Проверьте номер или заведите нового клиента.'
    : 'Клиентов пока нет — нажмите «+ Новый клиент».';
}
