/** Finding a member: in the whole list or, where the shop hides it, by a whole phone number or card alone. */
import type { LoyaltyMember } from '../../../../../records/people.ts';
import { make } from '../../../../lib/elements.ts';
import { isCode } from '../../../lib/barcode.ts';
import { find, setShown, setText } from '../../../lib/dom.ts';
import { setFieldText } from '../../../lib/fields.ts';
import { latestOnly } from '../../../lib/latest.ts';
import { isOpen } from '../../../lib/windows.ts';
import { keyRun, searchScannedGoods } from '../../pos-keys/index.ts';
import { _loyExactKey, isLoyaltyCardCode, phoneOf } from '../codes.ts';
import { type Found, findExactly, findPage } from '../lookup.ts';
import { loyaltySelectByCode, loyaltySelectMember } from '../member.ts';
import { getLoyaltySettings } from '../receipt.ts';
import { takeGoods, textIn } from './fields.ts';
import { drawTile } from './tile.ts';

const FIELD = 'loySearchInput';
const TYPING_DELAY_MS = 250;

const nextSearch = latestOnly();
let _loySearchPage = 1;
let _loySearchTimer: ReturnType<typeof setTimeout> | undefined;

export const isExactOnly = () => getLoyaltySettings()?.cashier_exact_only === true;

/** No answer that is still out will be shown, or choose anybody. */
export function stopSearching(): void {
  clearTimeout(_loySearchTimer);
  nextSearch();
}

export function startSearching(): Promise<LoyaltyMember[]> {
  emptyField();
  find('loyList')?.replaceChildren();
  return searchAnew();
}

function emptyField(): void {
  setFieldText(FIELD, '');
  setShown('loySearchClear', false);
}

function searchAnew(): Promise<LoyaltyMember[]> {
  clearTimeout(_loySearchTimer);
  _loySearchPage = 1;
  return loyaltySearch(textIn(FIELD));
}

export function onLoyaltySearchInput(text: string): void {
  clearTimeout(_loySearchTimer);
  setShown('loySearchClear', text !== '');
  if (isOpen('loyaltyModal')) _loySearchTimer = setTimeout(searchAnew, TYPING_DELAY_MS);
}

export function clearLoyaltySearch(): void {
  emptyField();
  onLoyaltySearchInput('');
}

export async function onLoyaltySearchKeydown(event: KeyboardEvent): Promise<void> {
  if (event.key !== 'Enter') return;
  event.preventDefault();
  const text = textIn(FIELD);
  // A scanner types on after what stood there, and in whichever layout is on.
  const { text: keys, byPlace } = keyRun();
  const card = [text, text.endsWith(keys) ? byPlace : ''].find(isLoyaltyCardCode);
  if (card) {
    clearTimeout(_loySearchTimer);
    emptyField();
    await loyaltySelectByCode(card);
    return;
  }
  if (takeGoods(FIELD)) {
    // Whoever was found, or is still looked for, stays.
    clearTimeout(_loySearchTimer);
    setShown('loySearchClear', textIn(FIELD) !== '');
    return;
  }
  const found = await searchAnew();
  // A slow scanner's code is told by its check digit, once it names nobody.
  if (found.length === 0 && isCode(byPlace) && !_loyExactKey(text)) searchScannedGoods(byPlace);
  else if (found.length === 1 && isNamed(found[0]!, text)) loyaltySelectMember(found[0]);
}

/** A number that lacks a digit may be somebody else's. */
function isNamed({ phone }: LoyaltyMember, text: string): boolean {
  const key = _loyExactKey(text);
  return key !== null && (phoneOf(phone ?? '') ?? key) === key;
}

export function loyaltyGoPage(step: number): Promise<LoyaltyMember[]> {
  _loySearchPage = Math.max(1, _loySearchPage + step);
  return loyaltySearch(textIn(FIELD));
}

/** Answers the members that it has shown. */
export async function loyaltySearch(text = ''): Promise<LoyaltyMember[]> {
  const isLatest = nextSearch();
  const found = await lookFor(text);
  if (!isLatest()) return [];
  const { members = [], page = 1, pages = 1 } = found;
  const message = make('p', { className: 'loy-message' }, whyNobody(found, text));
  const list = find('loyList');
  list?.replaceChildren(...(members.length > 0 ? members.map(drawTile) : [message]));
  list?.scrollTo(0, 0);
  _loySearchPage = page;
  setShown('loyPager', members.length > 0 && pages > 1);
  setText('loyPageText', `${page} из ${pages}`);
  find('loyPageBack')?.toggleAttribute('disabled', page <= 1);
  find('loyPageOn')?.toggleAttribute('disabled', page >= pages);
  return members;
}

function lookFor(text: string): Promise<Found> | Found {
  if (!isExactOnly()) return findPage(text, _loySearchPage);
  const key = _loyExactKey(text);
  if (key) return findExactly(key);
  return {
    refusal: text
      ? 'Введите номер телефона полностью — 10 цифр после +7'
      : 'Введите номер телефона клиента полностью или отсканируйте его карту',
  };
}

function whyNobody({ members, refusal }: Found, text: string): string {
  if (refusal) return refusal;
  if (!members) return 'Нет связи с сервером. Клиенты будут доступны после синхронизации кассы.';
  if (isExactOnly()) return 'Клиента с таким номером нет. Проверьте номер или заведите нового клиента.';
  return text
    ? 'Никого не нашли. Проверьте номер или заведите нового клиента.'
    : 'Клиентов пока нет — нажмите «+ Новый клиент».';
}
