/** One form adds a terminal and edits one. While it is open it has the window's body alone. */
import { addressGroups, TERMINAL_PORT, type TerminalRecord } from '../../../../../records/terminal.ts';
import { byId } from '../../../../lib/elements.ts';
import { setShown } from '../../../lib/dom.ts';
import { dropFocus } from '../../../lib/focus.ts';
import { posClientToken } from '../../pos-core/index.ts';
import { askTerminals } from '../server.ts';
import { button } from '../windows/parts.ts';
import { done, fail, isDone, refusalOf } from './actions.ts';

export type Bank = 'kaspi' | 'halyk';
const usualNames = { kaspi: 'Kaspi POS', halyk: 'Halyk POS' };

interface Form {
  /** Absent for a new one. */
  edited?: TerminalRecord;
  bank: Bank;
  accountId?: number;
  isSaving?: boolean;
  /** A request to add it got no answer. */
  mayBeAdded?: boolean;
}

let form: Form | null = null;
/** Where the keypad writes. */
let keypadField = 'terminalIp';

const field = (id: string) => byId<HTMLInputElement>(id);

export const bankInForm = () => form?.bank;

export function openTerminalForm(edited?: TerminalRecord): void {
  form = { edited, bank: 'kaspi' };
  field('terminalName').value = edited?.name ?? '';
  field('terminalIp').value = edited?.ip_address ?? '';
  field('terminalPort').value = String(edited?.port || TERMINAL_PORT);
  setShown('terminalBankChoice', !edited);
  if (edited) form.bank = edited.terminal_type === 'halyk' ? 'halyk' : 'kaspi';
  else onNewTerminalTypeChange('kaspi');
  chooseAccount(edited?.account_id);
  aimTerminalKeypad('terminalIp');
  show(true);
}

export function closeTerminalForm(): void {
  if (_vkTargetInputId === 'terminalName') window.closeVirtualKeyboard?.();
  form = null;
  show(false);
}

function show(isOpen: boolean): void {
  dropFocus();
  setShown('terminalForm', isOpen);
  setShown('terminalFormButtons', isOpen);
  setShown('terminalSettingsBody', !isOpen);
}

export function onNewTerminalTypeChange(bank: Bank): void {
  form!.bank = bank;
  const name = field('terminalName');
  if (['', ...Object.values(usualNames)].includes(name.value.trim())) name.value = usualNames[bank];
  name.placeholder = `${usualNames[bank]} #1`;
  for (const key of byId('terminalBankChoice').querySelectorAll('button'))
    key.classList.toggle('active', key.value === bank);
}

function chooseAccount(id?: number): void {
  const chosen = bankAccounts.find((account) => String(account.id) === String(id))?.id;
  form!.accountId = chosen;
  byId('terminalAccounts').replaceChildren(
    ...[{ id: undefined, name: '— не выбран —' }, ...bankAccounts].map((account) =>
      button(account.name, account.id === chosen ? 'active' : '', () => chooseAccount(account.id)),
    ),
  );
}

export function aimTerminalKeypad(id: string): void {
  keypadField = id;
  for (const own of ['terminalIp', 'terminalPort']) field(own).classList.toggle('active-input', own === id);
}

export function terminalIpNumpadPress(key: string): void {
  const input = field(keypadField);
  if (key === 'back') input.value = input.value.slice(0, -1);
  else if (key !== '.' || keypadField === 'terminalIp') input.value += key;
}

/** True once it is saved. */
export async function saveForm(): Promise<boolean> {
  const own = form;
  if (!own || own.isSaving) return false;
  const body = {
    name: field('terminalName').value.trim(),
    ip_address: field('terminalIp').value.trim(),
    port: Number.parseInt(field('terminalPort').value, 10) || TERMINAL_PORT,
    account_id: own.accountId,
  };
  if (!body.name) return fail('Введите название');
  if (!addressGroups(body.ip_address)) {
    return fail('Введите корректный IP-адрес — четыре числа через точку, без нулей впереди: 192.168.1.50');
  }
  if (!body.account_id) return fail('Выберите банковский счёт');
  own.isSaving = true;
  const isSaved = await (own.edited ? saveTerminalEdit(own.edited, body) : saveNewTerminal(own, body));
  own.isSaving = false;
  return isSaved;
}

type Fields = Pick<TerminalRecord, 'name' | 'ip_address' | 'port' | 'account_id'>;

async function saveNewTerminal(own: Form, fields: Fields): Promise<boolean> {
  const added =
    own.bank === 'halyk'
      ? 'Терминал добавлен. Нажмите «Проверить» — убедиться, что касса его видит'
      : 'Терминал добавлен';
  if (own.mayBeAdded) {
    const known = await askTerminals<{ terminals: TerminalRecord[] }>();
    if (!known.ok) return fail(refusalOf(known, 'Не удалось сохранить'));
    const isThis = (one: Fields) =>
      Object.entries(fields).every(([name, value]) => one[name as keyof Fields] === value);
    if (known.answer.terminals?.some(isThis)) return done(added);
  }
  const reply = await askTerminals('', {
    body: { ...fields, terminal_type: own.bank, is_enabled: true, client_token: posClientToken() },
  });
  own.mayBeAdded = reply.failure !== null;
  return isDone(reply) ? done(added) : fail(refusalOf(reply, 'Не удалось сохранить'));
}

/** A registration stays: the token belongs to the device, not to its address. */
async function saveTerminalEdit({ id, ip_address }: TerminalRecord, body: Fields): Promise<boolean> {
  const reply = await askTerminals(`/${id}`, { method: 'PUT', body });
  if (!isDone(reply)) return fail(refusalOf(reply, 'Не удалось сохранить'));
  return done(
    body.ip_address === ip_address
      ? 'Сохранено'
      : 'Сохранено. Нажмите «Проверить» — убедиться, что связь есть',
  );
}
