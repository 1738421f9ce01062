/** The form that adds or changes a terminal. While it is open, the list of terminals is hidden. */
import { parseIpv4, TERMINAL_PORT, type TerminalRecord } from '../../../../../records/terminal.ts';
import { byId } from '../../../../lib/elements.ts';
import { setShown } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { posClientToken } from '../../pos-core/index.ts';
import { callTerminalsApi } from '../server-requests.ts';
import { createButton } from '../windows/parts.ts';
import { isSuccessful, replyErrorText, showFailure, showSuccess } from './actions.ts';

export type TerminalBank = 'kaspi' | 'halyk';
/**
 * These names serve two purposes: they fill an empty name field, and they show that the cashier
 * has not typed a name of their own.
 */
const defaultNames = { kaspi: 'Kaspi POS', halyk: 'Halyk POS' };

/**
 * Each opening of the form makes a new object, so the flags of one save can't leak into a form
 * that is opened later.
 */
interface TerminalForm {
  /** The terminal that is being changed. Missing for a new one. */
  edited?: TerminalRecord;
  bank: TerminalBank;
  /**
   * Undefined until an account is chosen, and `saveForm` refuses to save without one.
   */
  accountId?: number;
  isSaving?: boolean;
  /** A request to add the terminal got no answer, so the server may have added it. */
  mayBeAdded?: boolean;
}

/**
 * Null while the form is closed. Functions that write `form!` may therefore run only after
 * `openTerminalForm` has set it.
 */
let form: TerminalForm | null = null;
/** The id of the field that the keypad writes into. */
let keypadField = 'terminalIp';

const inputById = (id: string) => byId<HTMLInputElement>(id);

export const bankInForm = () => form?.bank;

/**
 * `form` must be set first, because `onNewTerminalTypeChange` and `chooseAccount` write into it.
 * The name field must also be filled before the bank is set, since an empty name is what lets the
 * default one in.
 */
export function openTerminalForm(edited?: TerminalRecord): void {
  form = { edited, bank: 'kaspi' };
  inputById('terminalName').value = edited?.name ?? '';
  inputById('terminalIp').value = edited?.ip_address ?? '';
  inputById('terminalPort').value = String(edited?.port || TERMINAL_PORT);
  setShown('terminalBankChoice', !edited);
  // Any type other than 'halyk' is treated as Kaspi. An existing terminal does not go through
  // `onNewTerminalTypeChange`, so its name is left alone.
  if (edited) form.bank = edited.terminal_type === 'halyk' ? 'halyk' : 'kaspi';
  else onNewTerminalTypeChange('kaspi');
  chooseAccount(edited?.account_id);
  aimTerminalKeypad('terminalIp');
  setFormShown(true);
}

export function closeTerminalForm(): void {
  // The virtual keyboard is closed only if it is typing into this form, so a keyboard that serves
  // another field stays open.
  if (_vkTargetInputId === 'terminalName') window.closeVirtualKeyboard?.();
  form = null;
  setFormShown(false);
}

function setFormShown(isOpen: boolean): void {
  dropFocus();
  setShown('terminalForm', isOpen);
  setShown('terminalFormButtons', isOpen);
  setShown('terminalSettingsBody', !isOpen);
}

export function onNewTerminalTypeChange(bank: TerminalBank): void {
  form!.bank = bank;
  const name = inputById('terminalName');
  // Only an empty or default name is replaced. Switching to Halyk turns "Kaspi POS" into "Halyk
  // POS", but "Касса 2" stays as typed.
  if (['', ...Object.values(defaultNames)].includes(name.value.trim())) name.value = defaultNames[bank];
  name.placeholder = `${defaultNames[bank]} #1`;
  for (const key of byId('terminalBankChoice').querySelectorAll('button'))
    key.classList.toggle('active', key.value === bank);
}

/**
 * Ids are compared as strings, so 5 and "5" are the same account. An id that is not in
 * `bankAccounts` becomes undefined, which marks "— не выбран —" as active. Each press runs this
 * function again to redraw the buttons.
 */
function chooseAccount(id?: number): void {
  const chosen = bankAccounts.find((account) => String(account.id) === String(id))?.id;
  form!.accountId = chosen;
  byId('terminalAccounts').replaceChildren(
    ...[{ id: undefined, name: '— не выбран —' }, ...bankAccounts].map((account) =>
      createButton(account.name, account.id === chosen ? 'active' : '', () => chooseAccount(account.id)),
    ),
  );
}

export function aimTerminalKeypad(id: string): void {
  keypadField = id;
  for (const inputId of ['terminalIp', 'terminalPort'])
    inputById(inputId).classList.toggle('active-input', inputId === id);
}

export function terminalIpNumpadPress(key: string): void {
  const input = inputById(keypadField);
  // Deleting from an empty field changes nothing. A point is accepted only in the address and
  // ignored in the port.
  if (key === 'back') input.value = input.value.slice(0, -1);
  else if (key !== '.' || keypadField === 'terminalIp') input.value += key;
}

/** Returns true when the terminal is saved. */
export async function saveForm(): Promise<boolean> {
  // The form may be closed or opened anew during the request. The local reference makes sure that
  // `isSaving` is cleared on the form that was saved, even if `form` is null by then.
  const savedForm = form;
  if (!savedForm || savedForm.isSaving) return false;
  // An empty or non-numeric port parses to NaN, and 0 is also falsy, so both become
  // `TERMINAL_PORT`.
  const body = {
    name: inputById('terminalName').value.trim(),
    ip_address: inputById('terminalIp').value.trim(),
    port: Number.parseInt(inputById('terminalPort').value, 10) || TERMINAL_PORT,
    account_id: savedForm.accountId,
  };
  if (!body.name) return showFailure('Введите название');
  if (!parseIpv4(body.ip_address)) {
    return showFailure(
      'Введите корректный IP-адрес — четыре числа через точку, без нулей впереди: 192.168.1.50',
    );
  }
  if (!body.account_id) return showFailure('Выберите банковский счёт');
  // Set before the first wait, so a second press during the request returns at once. The checks
  // above return earlier and leave the form free to be corrected.
  savedForm.isSaving = true;
  const isSaved = await (savedForm.edited
    ? saveTerminalEdit(savedForm.edited, body)
    : saveNewTerminal(savedForm, body));
  savedForm.isSaving = false;
  return isSaved;
}

type TerminalFields = Pick<TerminalRecord, 'name' | 'ip_address' | 'port' | 'account_id'>;

async function saveNewTerminal(savedForm: TerminalForm, fields: TerminalFields): Promise<boolean> {
  const addedText =
    savedForm.bank === 'halyk'
      ? 'Терминал добавлен. Нажмите «Проверить» — убедиться, что касса его видит'
      : 'Терминал добавлен';
  // The last request may have reached the server, and sending it again could add the terminal
  // twice. So the server's list is searched first, and a match counts as success.
  if (savedForm.mayBeAdded) {
    const known = await callTerminalsApi<{ terminals: TerminalRecord[] }>();
    // Without a list nothing is sent. `mayBeAdded` stays true, so the next attempt checks again.
    if (!known.ok || known.answer.error) return showFailure(replyErrorText(known, 'Не удалось сохранить'));
    // A terminal matches only if the name, address, port and account are all strictly equal to the
    // form's values.
    const isThis = (one: TerminalFields) =>
      Object.entries(fields).every(([name, value]) => one[name as keyof TerminalFields] === value);
    if (known.answer.terminals?.some(isThis)) return showSuccess(addedText);
  }
  const reply = await callTerminalsApi('', {
    body: { ...fields, terminal_type: savedForm.bank, is_enabled: true, client_token: posClientToken() },
  });
  // Each request sets the flag afresh: a reply without a `failure` clears it, even if the server
  // refused the terminal.
  savedForm.mayBeAdded = reply.failure !== null;
  return isSuccessful(reply)
    ? showSuccess(addedText)
    : showFailure(replyErrorText(reply, 'Не удалось сохранить'));
}

/** The terminal stays registered when its address changes, because the token belongs to the device. */
async function saveTerminalEdit({ id, ip_address }: TerminalRecord, body: TerminalFields): Promise<boolean> {
  // The body holds only the name, address, port and account, so an edit can't change the
  // terminal's bank.
  const reply = await callTerminalsApi(`/${id}`, { method: 'PUT', body });
  if (!isSuccessful(reply)) return showFailure(replyErrorText(reply, 'Не удалось сохранить'));
  return showSuccess(
    body.ip_address === ip_address
      ? 'Сохранено'
      : 'Сохранено. Нажмите «Проверить» — убедиться, что связь есть',
  );
}
