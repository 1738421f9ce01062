/** Creates a new member. This needs the server, because only the server can issue a card. */
import type { LoyaltyMember } from '../../../../../records/people.ts';
import { findById, setShown, setText } from '../../../lib/dom.ts';
import { setFieldText } from '../../../lib/fields.ts';
import { askServer } from '../../../lib/server.ts';
import { createTokenKeeper } from '../../../lib/unanswered-requests.ts';
import { posClientToken, showToast } from '../../pos-core/index.ts';
import { awaitBeforePayment } from '../../pos-search/index.ts';
import { digitsOf, phoneDigitsOf } from '../codes.ts';
import { loyaltySelectMember, nextMemberChoice } from '../member.ts';
import { focusSoon, moveScanToProductSearch, nextFieldToFill, trimmedFieldText } from './fields.ts';

const CREATE_TIMEOUT_MS = 8000;
/**
 * A searched text with at least this many digits is copied into the new member's phone field, any other text
 * into the name field.
 */
const MIN_PHONE_DIGITS = 6;

/**
 * Kept outside createMember, so it lasts from one attempt to the next. Each request asks it for a
 * token with the very name and phone that it sends.
 */
const tokens = createTokenKeeper(() => posClientToken());
let _loyCreating = false;

/**
 * Switches between the search and the form, and removes an old error in both directions.
 */
export function loyShowCreate(isShown: boolean): void {
  setShown('loyCreate', isShown);
  setShown('loySearchBlock', !isShown);
  showCreateError('');
  if (isShown) {
    const text = trimmedFieldText('loySearchInput');
    // The search "701 12" has five digits and goes into the name field; "701 123" has six and goes
    // into the phone field.
    const isPhone = digitsOf(text).length >= MIN_PHONE_DIGITS;
    setFieldText('loyNewName', isPhone ? '' : text);
    setFieldText('loyNewPhone', isPhone ? text : '');
  }
  // Must come last, because nextFieldToFill looks at which block is visible and whether the name
  // is filled. After a search by name the cursor goes to the phone, after a search by phone to the
  // name.
  focusSoon(nextFieldToFill());
}

/**
 * Enter submits the form unless the field turns out to hold scanned goods, which are moved to the
 * product search instead.
 */
export function onLoyaltyCreateKeydown(event: KeyboardEvent): void {
  if (event.key !== 'Enter') return;
  event.preventDefault();
  if (!moveScanToProductSearch((event.target as HTMLElement).id)) loySubmitCreate();
}

/**
 * Checks the input before anything is sent, and shows only the first problem found. The flag stops
 * a second Enter from sending another request while one is running.
 */
export async function loySubmitCreate(): Promise<void> {
  if (_loyCreating) return;
  const [name, phone] = [trimmedFieldText('loyNewName'), trimmedFieldText('loyNewPhone')];
  if (!name) return showCreateError('Укажите имя клиента', true);
  if (!phoneDigitsOf(phone)) return showCreateError('Телефон — 10 цифр после +7, например 701 123 45 67');
  if (!isOnline) return showCreateError('Нет связи — нового клиента можно завести, когда появится интернет');
  showCreateError('');
  setCreateBusy(true);
  // A payment waits for the new member. The button is released in finally, so a failed request
  // does not leave the form locked.
  await awaitBeforePayment(createMember(name, phone).finally(() => setCreateBusy(false)));
}

async function createMember(name: string, phone: string): Promise<void> {
  // Taken before the request, so a card search still running can no longer put its member on the
  // receipt.
  const isLatest = nextMemberChoice();
  const { ok, status, answer } = await askServer<{ member: LoyaltyMember; code: string; existing: object }>(
    '/api/pos/loyalty/members',
    { body: { name, phone, client_token: tokens.tokenFor(name, phone) }, timeoutMs: CREATE_TIMEOUT_MS },
  );
  const { success, member, code, existing, error } = answer;
  if (ok && success && member) {
    showToast(`Клиент ${member.name} заведён, карта ${member.card_code}`);
    // The member exists on the server in any case, so the toast above is shown regardless. But if
    // another member was chosen, the receipt ended or a sale is being processed meanwhile, the
    // receipt is left alone.
    if (isLatest() && !isProcessingSale) loyaltySelectMember(member);
  } else if (status === 0) showCreateError('Нет связи с сервером — попробуйте ещё раз');
  else if (code === 'PHONE_DUPLICATE' && existing) showCreateError(`${error} — найдите его через поиск`);
  else showCreateError(error || 'Не удалось сохранить клиента');
}

/**
 * An empty text hides the message. The class is set anew on each call, so the mark for a name
 * error does not stay on a later error of another kind.
 */
function showCreateError(text: string, isOfName = false): void {
  setText('loyCreateError', text);
  setShown('loyCreateError', text !== '');
  findById('loyCreateError')?.classList.toggle('of-name', isOfName);
}

/**
 * The flag and the button change together: the flag also covers Enter, which does not go through
 * the button.
 */
function setCreateBusy(isBusy: boolean): void {
  _loyCreating = isBusy;
  findById('loyCreateBtn')?.toggleAttribute('disabled', isBusy);
  setText('loyCreateBtn', isBusy ? 'Сохраняем…' : 'Создать и выбрать');
}
