/** A new member. Only the shop server can issue a card. */
import type { LoyaltyMember } from '../../../../../records/people.ts';
import { find, setShown, setText } from '../../../lib/dom.ts';
import { setFieldText } from '../../../lib/fields.ts';
import { askServer } from '../../../lib/server.ts';
import { tokenKeeper } from '../../../lib/unanswered.ts';
import { posClientToken, showToast } from '../../pos-core/index.ts';
import { awaitBeforePayment } from '../../pos-search/index.ts';
import { digitsOf, phoneOf } from '../codes.ts';
import { loyaltySelectMember, nextChoice } from '../member.ts';
import { focusSoon, nextField, takeGoods, textIn } from './fields.ts';

const CREATE_TIMEOUT_MS = 8000;
/** A search with so many digits was one for a phone number. */
const PHONE_LIKE = 6;

/**
 * One keeper serves all attempts made from this form, and the token is requested for the pair of
 * name and phone being sent.
 */
const tokens = tokenKeeper(() => posClientToken());
let _loyCreating = false;

/**
 * Opening the form carries the searched text over, so the cashier need not type it again. Closing
 * it leaves the typed fields as they are.
 */
export function loyShowCreate(isShown: boolean): void {
  setShown('loyCreate', isShown);
  setShown('loySearchBlock', !isShown);
  showError('');
  if (isShown) {
    const text = textIn('loySearchInput');
    // Six digits are enough to count as a phone, even if letters stand among them; the other field
    // is emptied, so nothing remains from an earlier customer.
    const isPhone = digitsOf(text).length >= PHONE_LIKE;
    setFieldText('loyNewName', isPhone ? '' : text);
    setFieldText('loyNewPhone', isPhone ? text : '');
  }
  // Runs after the blocks are switched and the fields filled, so that the choice of field can
  // depend on both.
  focusSoon(nextField());
}

/**
 * Keys other than Enter pass through untouched. If takeGoods returns true, this Enter has been
 * used up and no member is submitted.
 */
export function onLoyaltyCreateKeydown(event: KeyboardEvent): void {
  if (event.key !== 'Enter') return;
  event.preventDefault();
  if (!takeGoods((event.target as HTMLElement).id)) loySubmitCreate();
}

/**
 * The checks run from name to phone to connection, and each one ends the attempt with its own
 * message. Only a name error passes true, which marks the message as belonging to the name.
 */
export async function loySubmitCreate(): Promise<void> {
  if (_loyCreating) return;
  const [name, phone] = [textIn('loyNewName'), textIn('loyNewPhone')];
  if (!name) return showError('Укажите имя клиента', true);
  if (!phoneOf(phone)) return showError('Телефон — 10 цифр после +7, например 701 123 45 67');
  if (!isOnline) return showError('Нет связи — нового клиента можно завести, когда появится интернет');
  showError('');
  // Set before the request starts, so a second call returns at the first line until the answer has
  // come or the request has failed.
  showBusy(true);
  await awaitBeforePayment(create(name, phone).finally(() => showBusy(false)));
}

/**
 * Sends the request and shows its outcome, either as a toast or as an error in the form, which
 * stays filled for another try.
 */
async function create(name: string, phone: string): Promise<void> {
  // Must be called before the wait. Called after it, the check below could not notice a choice
  // made while the server was answering.
  const isLatest = nextChoice();
  const { ok, status, answer } = await askServer<{ member: LoyaltyMember; code: string; existing: object }>(
    '/api/pos/loyalty/members',
    { body: { name, phone, client_token: tokens.tokenFor(name, phone) }, timeoutMs: CREATE_TIMEOUT_MS },
  );
  const { success, member, code, existing, error } = answer;
  if (ok && success && member) {
    showToast(`Клиент ${member.name} заведён, карта ${member.card_code}`);
    // During a sale the receipt must keep the member it was sent with, so the new one is only
    // announced.
    if (isLatest() && !isProcessingSale) loyaltySelectMember(member);
  } else if (status === 0) showError('Нет связи с сервером — попробуйте ещё раз');
  else if (code === 'PHONE_DUPLICATE' && existing) showError(`${error} — найдите его через поиск`);
  else showError(error || 'Не удалось сохранить клиента');
}

/**
 * Called with an empty text to hide the message, which also removes the mark for the name.
 */
function showError(text: string, isOfName = false): void {
  setText('loyCreateError', text);
  setShown('loyCreateError', text !== '');
  find('loyCreateError')?.classList.toggle('of-name', isOfName);
}

/**
 * Locks the form for one request and unlocks it again, with the button's label showing which state
 * it is in.
 */
function showBusy(isBusy: boolean): void {
  _loyCreating = isBusy;
  find('loyCreateBtn')?.toggleAttribute('disabled', isBusy);
  setText('loyCreateBtn', isBusy ? 'Сохраняем…' : 'Создать и выбрать');
}
