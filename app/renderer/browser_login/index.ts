import { byId, makeElement } from '../lib/elements.ts';
import { addPinDigit, sendWhenTyped, setPinRefused } from '../lib/pin-digits.ts';
import { digitOrKey } from '../pos/lib/keys.ts';
import { askServer, NO_TIMEOUT } from '../pos/lib/server.ts';
import { type BrowserCashier, cashiers, type Register, registers } from './page-data.ts';

/**
 * Signs a cashier in when the POS page runs in an ordinary browser, without the till program.
 * The chosen register is stored in this browser and used for every later sign-in, because a
 * device stands at one register.
 */
const REGISTER_KEY = 'webpos_register_id';
const PIN_LENGTH = 4;
/** The PIN is sent after this delay, so that the cashier sees the fourth dot first. */
const SUBMIT_DELAY_MS = 150;
const WRONG_PIN_SHOWN_MS = 600;
const CHOOSE_REGISTER_TEXT = 'Выберите кассу для этого устройства';
const NO_REGISTERS_TEXT = 'Нет касс в магазине. Создайте кассу в админ-панели.';

let selectedCashier: BrowserCashier | null = null;
let selectedRegisterId: number | null = null;
let pinCode = '';
let submitTimer: ReturnType<typeof setTimeout> | undefined;

function setShown(id: string, shown: boolean): void {
  byId(id).style.display = shown ? 'flex' : 'none';
}

function isShown(id: string): boolean {
  return getComputedStyle(byId(id)).display !== 'none';
}

/**
 * True for a click next to the window. The second click of a double click (`detail` is 2) doesn't count,
 * because the first click has only just opened the window.
 */
function isClickBeside(id: string, { target, detail }: UIEvent): boolean {
  return target === byId(id) && detail < 2;
}

function showError(message: string): void {
  alert(message);
}

function findStoredRegister(): Register | undefined {
  const storedId = localStorage.getItem(REGISTER_KEY);
  return registers().find(({ id }) => String(id) === storedId);
}

function findCurrentRegister(): Register | undefined {
  const all = registers();
  if (localStorage.getItem(REGISTER_KEY) === null && all.length === 1) return all[0];
  return findStoredRegister();
}

function updateRegisterLabel(): void {
  const register = findCurrentRegister();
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
    showError(NO_REGISTERS_TEXT);
    return;
  }
  const register = all.length === 1 ? all[0] : findStoredRegister();
  if (register) proceedAfterRegister(register);
  else {
    showRegisterModal(cashier.display_name, (chosen) => {
      saveRegister(chosen);
      proceedAfterRegister(chosen);
    });
  }
}

/** Changes the register of this device. It signs nobody in. */
export function changeRegister(): void {
  localStorage.removeItem(REGISTER_KEY);
  updateRegisterLabel();
  const all = registers();
  if (all.length > 1) showRegisterModal(CHOOSE_REGISTER_TEXT, saveRegister);
  else showError(all.length ? 'В магазине только одна касса' : NO_REGISTERS_TEXT);
}

function showRegisterModal(title: string, choose: (register: Register) => void): void {
  byId('registerModalName').textContent = title;
  byId('registersList').replaceChildren(
    ...(title === CHOOSE_REGISTER_TEXT
      ? []
      : [makeElement('p', { className: 'question' }, CHOOSE_REGISTER_TEXT)]),
    ...registers().map((register) =>
      makeElement(
        'button',
        {
          type: 'button',
          className: 'btn',
          onclick: () => {
            closeRegisterModal();
            choose(register);
          },
        },
        makeElement('span', { className: 'icon icon-monitor' }),
        register.name,
      ),
    ),
  );
  setShown('registerModal', true);
}

function saveRegister(register: Register): void {
  localStorage.setItem(REGISTER_KEY, String(register.id));
  updateRegisterLabel();
}

/** The window's `onclick` passes its event. Then only a click next to the window closes it. */
export function closeRegisterModal(click?: UIEvent): void {
  if (click && !isClickBeside('registerModal', click)) return;
  setShown('registerModal', false);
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
  setShown('pinModal', true);
}

/** The window's `onclick` passes its event. Then only a click next to the window closes it. */
export function closePinModal(click?: UIEvent): void {
  if (click && !isClickBeside('pinModal', click)) return;
  setShown('pinModal', false);
  resetPin();
}

function resetPin(): void {
  clearTimeout(submitTimer);
  setPinRefused(false);
  pinCode = '';
  drawDots();
}

function drawDots(): void {
  for (let at = 0; at < PIN_LENGTH; at++) byId(`dot${at}`).className = at < pinCode.length ? 'filled' : '';
}

export function pinInput(digit: string | number): void {
  const next = addPinDigit(pinCode, `${digit}`);
  if (next === null) return;
  pinCode = next;
  drawDots();
  clearTimeout(submitTimer);
  if (pinCode.length < PIN_LENGTH) return;
  sendWhenTyped(() => {
    submitTimer = setTimeout(() => loginCashier(pinCode), SUBMIT_DELAY_MS);
  });
}

export function pinDelete(): void {
  if (!pinCode) return;
  clearTimeout(submitTimer);
  setPinRefused(false);
  pinCode = pinCode.slice(0, -1);
  drawDots();
  byId('pinError').textContent = '';
}

function showPinError(message: string): void {
  // The window is closed if the cashier had no PIN when the page was loaded, or closed it during the check.
  if (selectedCashier && !isShown('pinModal')) showPinModal(selectedCashier);
  byId('pinError').textContent = message;
  pinCode = '';
  setPinRefused();
  for (let at = 0; at < PIN_LENGTH; at++) byId(`dot${at}`).className = 'wrong';
  setTimeout(drawDots, WRONG_PIN_SHOWN_MS);
}

async function loginCashier(pin: string | null): Promise<void> {
  setPinRefused(false);
  setShown('loadingOverlay', true);
  const body = { cashier_id: selectedCashier?.id, pin, cash_register_id: selectedRegisterId };
  const { status, answer, failure } = await askServer('/pos/cashier-login', { body, timeoutMs: NO_TIMEOUT });
  if (failure) {
    setShown('loadingOverlay', false);
    closePinModal();
    showError('Ошибка соединения с сервером');
    return;
  }
  if (answer.success === true) {
    location.href = '/pos';
    return;
  }
  setShown('loadingOverlay', false);
  if (status === 401) showPinError(answer.error || 'Неверный PIN-код');
  else {
    closePinModal();
    showError(answer.error || 'Ошибка входа');
  }
}

document.addEventListener('keydown', (event) => {
  if (isShown('pinModal')) {
    const key = digitOrKey(event);
    if (/^\d$/.test(key)) pinInput(key);
    else if (event.key === 'Backspace') pinDelete();
    else if (event.key === 'Escape') closePinModal();
    // Enter after the PIN does nothing. The cashier's card still has the focus, so
    // Enter would press the card.
    else if (event.key !== 'Enter') return;
    event.preventDefault();
  } else if (event.key === 'Escape' && isShown('registerModal')) closeRegisterModal();
});
if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', updateRegisterLabel);
else updateRegisterLabel();
