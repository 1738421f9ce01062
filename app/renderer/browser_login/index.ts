import { byId, make } from '../lib/elements.ts';
import { onceTyped, pinRefused, withDigit } from '../lib/next-pin.ts';
import { numberKey } from '../pos/lib/keys.ts';
import { askServer, NO_TIMEOUT } from '../pos/lib/server.ts';
import { type BrowserCashier, cashiers, type Register, registers } from './page-data.ts';

/**
 * Signs a cashier in where no till program stands behind the page. The device belongs to a register, whoever
 * works at it: the register chosen once is used for every later sign-in here.
 */
const REGISTER_KEY = 'webpos_register_id';
const PIN_LENGTH = 4;
/** Lets the fourth dot be seen before the window waits for the server. */
const SUBMIT_MS = 150;
const WRONG_MS = 600;
const CHOOSE_REGISTER = 'Выберите кассу для этого устройства';
const NO_REGISTERS = 'Нет касс в магазине. Создайте кассу в админ-панели.';

let selectedCashier: BrowserCashier | null = null;
let selectedRegisterId: number | null = null;
let pinCode = '';
let submitTimer: ReturnType<typeof setTimeout> | undefined;

function show(id: string, shown: boolean): void {
  byId(id).style.display = shown ? 'flex' : 'none';
}

function isOpen(id: string): boolean {
  return getComputedStyle(byId(id)).display !== 'none';
}

/** The second half of a double touch was meant for the card that has opened the window. */
function isBeside(id: string, { target, detail }: UIEvent): boolean {
  return target === byId(id) && detail < 2;
}

function showError(message: string): void {
  alert(message);
}

function storedRegister(): Register | undefined {
  const stored = localStorage.getItem(REGISTER_KEY);
  return registers().find(({ id }) => String(id) === stored);
}

function currentRegister(): Register | undefined {
  const all = registers();
  if (localStorage.getItem(REGISTER_KEY) === null && all.length === 1) return all[0];
  return storedRegister();
}

function updateRegisterLabel(): void {
  const register = currentRegister();
  byId('currentRegisterLabel').textContent = `Касса: ${register?.name ?? 'не выбрана'}`;
  byId('headerRegisterName').textContent = register?.name ?? '';
  byId('headerRegisterBadge').style.display = register ? '' : 'none';
}

export function selectCashierById(id: number): void {
  const cashier = cashiers().find((entry) => entry.id === id);
  if (!cashier || cashier.is_locked) return;
  selectedCashier = cashier;
  selectedRegisterId = null;
  const all = registers();
  if (!all.length) {
    showError(NO_REGISTERS);
    return;
  }
  const register = all.length === 1 ? all[0] : storedRegister();
  if (register) proceedAfterRegister(register);
  else {
    showRegisterModal(cashier.display_name, (chosen) => {
      storeRegister(chosen);
      proceedAfterRegister(chosen);
    });
  }
}

/** Gives the device another register; nobody is signed in. */
export function changeRegister(): void {
  localStorage.removeItem(REGISTER_KEY);
  updateRegisterLabel();
  const all = registers();
  if (all.length > 1) showRegisterModal(CHOOSE_REGISTER, storeRegister);
  else showError(all.length ? 'В магазине только одна касса' : NO_REGISTERS);
}

function showRegisterModal(title: string, choose: (register: Register) => void): void {
  byId('registerModalName').textContent = title;
  byId('registersList').replaceChildren(
    ...(title === CHOOSE_REGISTER ? [] : [make('p', { className: 'question' }, CHOOSE_REGISTER)]),
    ...registers().map((register) =>
      make(
        'button',
        {
          type: 'button',
          className: 'btn',
          onclick: () => {
            closeRegisterModal();
            choose(register);
          },
        },
        make('span', { className: 'icon icon-monitor' }),
        register.name,
      ),
    ),
  );
  show('registerModal', true);
}

function storeRegister(register: Register): void {
  localStorage.setItem(REGISTER_KEY, String(register.id));
  updateRegisterLabel();
}

/** Called for a click, it acts only when the click landed beside the window. */
export function closeRegisterModal(click?: UIEvent): void {
  if (click && !isBeside('registerModal', click)) return;
  show('registerModal', false);
}

function proceedAfterRegister(register: Register): void {
  selectedRegisterId = register.id;
  if (selectedCashier?.has_pin) showPinModal(selectedCashier);
  else loginCashier(null);
}

function showPinModal(cashier: BrowserCashier): void {
  resetPin();
  byId('pinError').textContent = '';
  byId('pinAvatar').textContent = cashier.display_name.slice(0, 2).toUpperCase();
  byId('pinName').textContent = cashier.display_name;
  show('pinModal', true);
}

/** Called for a click, it acts only when the click landed beside the window. */
export function closePinModal(click?: UIEvent): void {
  if (click && !isBeside('pinModal', click)) return;
  show('pinModal', false);
  resetPin();
}

function resetPin(): void {
  clearTimeout(submitTimer);
  pinRefused(false);
  pinCode = '';
  drawDots();
}

function drawDots(): void {
  for (let at = 0; at < PIN_LENGTH; at++) byId(`dot${at}`).className = at < pinCode.length ? 'filled' : '';
}

export function pinInput(digit: string | number): void {
  const next = withDigit(pinCode, `${digit}`);
  if (next === null) return;
  pinCode = next;
  drawDots();
  clearTimeout(submitTimer);
  if (pinCode.length < PIN_LENGTH) return;
  onceTyped(() => {
    submitTimer = setTimeout(() => loginCashier(pinCode), SUBMIT_MS);
  });
}

export function pinDelete(): void {
  if (!pinCode) return;
  clearTimeout(submitTimer);
  pinRefused(false);
  pinCode = pinCode.slice(0, -1);
  drawDots();
  byId('pinError').textContent = '';
}

function showPinError(message: string): void {
  // The cashier may have got a PIN since the page was loaded, or closed the window while it was checked.
  if (selectedCashier && !isOpen('pinModal')) showPinModal(selectedCashier);
  byId('pinError').textContent = message;
  pinCode = '';
  pinRefused();
  for (let at = 0; at < PIN_LENGTH; at++) byId(`dot${at}`).className = 'wrong';
  setTimeout(drawDots, WRONG_MS);
}

async function loginCashier(pin: string | null): Promise<void> {
  pinRefused(false);
  show('loadingOverlay', true);
  const body = { cashier_id: selectedCashier?.id, pin, cash_register_id: selectedRegisterId };
  const { status, answer, failure } = await askServer('/pos/cashier-login', { body, timeoutMs: NO_TIMEOUT });
  if (failure) {
    show('loadingOverlay', false);
    closePinModal();
    showError('Ошибка соединения с сервером');
    return;
  }
  if (answer.success === true) {
    location.href = '/pos';
    return;
  }
  show('loadingOverlay', false);
  if (status === 401) showPinError(answer.error || 'Неверный PIN-код');
  else {
    closePinModal();
    showError(answer.error || 'Ошибка входа');
  }
}

document.addEventListener('keydown', (event) => {
  if (isOpen('pinModal')) {
    const key = numberKey(event);
    if (/^\d$/.test(key)) pinInput(key);
    else if (event.key === 'Backspace') pinDelete();
    else if (event.key === 'Escape') closePinModal();
    // The cashier's card still has the focus: Enter behind the PIN would press it, and begin anew.
    else if (event.key !== 'Enter') return;
    event.preventDefault();
  } else if (event.key === 'Escape' && isOpen('registerModal')) closeRegisterModal();
});
if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', updateRegisterLabel);
else updateRegisterLabel();
