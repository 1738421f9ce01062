/**
 * Asks for the PIN of an administrator or shift senior before a critical action. The server checks the PIN.
 * Without the server, the host checks it in the local database.
 */

import type { AdminAuth } from '../../../../records/people.ts';
import { addPinDigit, sendWhenTyped, setPinRefused } from '../../../lib/pin-digits.ts';
import { findById, setText } from '../../lib/dom.ts';
import { digitOrKey, HAND_KEY_MS, isCharacterKey } from '../../lib/keys.ts';
import { askServer } from '../../lib/server.ts';
import { listOpenWindows, setWindowOpen } from '../../lib/windows.ts';
import { endToasts, focusSearchInput } from '../pos-core/index.ts';
import {
  defineWindow,
  expectLateEnter,
  forgetKeys,
  keyRun,
  showIgnoredScanNotice,
} from '../pos-keys/index.ts';

const ACTION_LABELS: Record<string, string> = {
  delete_item: 'Удаление позиции',
  refund: 'Возврат по чеку',
  change_price: 'Изменение цены',
  apply_discount_item: 'Скидка на позицию',
  apply_discount_cart: 'Скидка на чек',
  cancel_debt_payment: 'Отмена погашения долга',
  change_debt_payment_method: 'Исправление способа оплаты погашения',
};
const PIN_LENGTH = 4;
const MAX_ATTEMPTS = 3;
const BLOCK_MS = 30_000;
/** If the server takes longer, the host checks the PIN, because customers are waiting. */
const SERVER_TIMEOUT_MS = 3000;
/** A browser waits longer, because it has no host that could check the PIN. */
const BROWSER_TIMEOUT_MS = 10_000;
/** After this pause, the till decides whether the last keys were a scan or a part of the PIN. */
const KEY_RUN_END_MS = 100;

interface AuthRequest {
  actionType: string;
  details: Record<string, unknown>;
  onSuccess: ((auth: AdminAuth) => void) | null;
  attempts: number;
  blockedUntil: number;
  /** The PIN that is being checked. It is sent again only if it was erased and typed again. */
  sentPin: string;
}

type AuthAnswer = Partial<AdminAuth> & { success?: boolean; message?: string; error?: string };

/** The request of the open window. An answer to an earlier request is ignored. */
let _adminAuthState: AuthRequest | null = null;
/** The field's text before the latest fast keys. It comes back if these keys were a scan. */
let textBeforeRun = '';
let runEndTimer: ReturnType<typeof setTimeout> | undefined;
/** A scanned code that was no badge. When the window closes, the notice about this code is shown again. */
let ignoredCode = '';

// `close` also ends the request. Otherwise a late answer could still allow the action.
defineWindow('adminAuthModal', {
  close: closeAdminAuthModal,
  keys: handlePinKey,
  scan: 'ignored',
  serial: handleScannedCode,
});

export function requireAdminAuth(
  actionType: string,
  details?: Record<string, unknown> | null,
  onSuccess?: (auth: AdminAuth) => void,
): void {
  _adminAuthState = {
    actionType,
    details: details ?? {},
    onSuccess: typeof onSuccess === 'function' ? onSuccess : null,
    attempts: 0,
    blockedUntil: 0,
    sentPin: '',
  };
  const name = details?.name ? `: ${details.name}` : '';
  setText('adminAuthAction', `Действие: ${ACTION_LABELS[actionType] ?? actionType}${name}`);
  clearPinField();
  setWindowOpen('adminAuthModal');
  setTimeout(() => pinField()?.focus(), 50);
}

export function closeAdminAuthModal(): void {
  setWindowOpen('adminAuthModal', false);
  // Forget the digits. The badge reader sends Enter late, and the window below would take them for a scan.
  forgetKeys();
  clearPinField();
  _adminAuthState = null;
  focusSearchInput();
  endToasts('ignored');
  // The cashier has looked at the goods and not at the screen, so show again that the scan was ignored. If
  // another window is still open, for example the history, the scan was not for the receipt.
  if (ignoredCode && listOpenWindows().length === 0) showIgnoredScanNotice(ignoredCode);
  ignoredCode = '';
}

export function adminAuthNumpad(key: string): void {
  const field = pinField();
  if (!field) return;
  if (/\d/.test(key)) field.value = addPinDigit(field.value, key) ?? field.value;
  else {
    setPinRefused(false);
    field.value = key === 'back' ? field.value.slice(0, -1) : '';
  }
  onAdminAuthInput();
}

/** All typed characters belong to the PIN, wherever the cursor is. Another field would show the PIN. */
function handlePinKey(event: KeyboardEvent): boolean {
  const key = digitOrKey(event);
  const mayBeScanned = isCharacterKey(event);
  // Only characters, Backspace and the numeric keypad belong to the PIN. Without Num Lock, the keypad sends
  // arrow keys, which `digitOrKey` turns into digits.
  if (!mayBeScanned && key !== 'Backspace' && key === event.key) return false;
  clearTimeout(runEndTimer);
  if (!mayBeScanned) adminAuthNumpad(key === 'Backspace' ? 'back' : key);
  else {
    const field = pinField()!;
    // A complete PIN is not restored: it was sent already, or it is the beginning of a scan.
    if (keyRun(HAND_KEY_MS).text.length === 1)
      textBeforeRun = field.value.length < PIN_LENGTH ? field.value : '';
    if (/\d/.test(key)) field.value = addPinDigit(field.value, key) ?? field.value;
    runEndTimer = setTimeout(handleKeyRunEnd, KEY_RUN_END_MS);
  }
  return true;
}

function handleKeyRunEnd(): void {
  const field = pinField()!;
  const { textByKeyPosition } = keyRun(HAND_KEY_MS);
  if (textByKeyPosition.length >= PIN_LENGTH) {
    field.value = textBeforeRun;
    handleScannedCode(textByKeyPosition);
  } else onAdminAuthInput();
}

/** A badge has four digits. Other codes are not sent, because three wrong PINs lock the window. */
function handleScannedCode(code: string): void {
  const digits = code.replace(/\D/g, '');
  if (digits.length === PIN_LENGTH) {
    pinField()!.value = digits;
    submitAdminAuth();
  } else {
    ignoredCode = code;
    showIgnoredScanNotice(code);
  }
}

/** Sends a PIN with four digits. After a refused PIN, `sendWhenTyped` may first wait for more digits. */
export function onAdminAuthInput(): void {
  const field = pinField();
  if (!field) return;
  field.value = field.value.replace(/\D/g, '').slice(0, PIN_LENGTH);
  if (field.value.length === PIN_LENGTH) sendWhenTyped(submitAdminAuth);
  else if (_adminAuthState) _adminAuthState.sentPin = '';
}

export async function submitAdminAuth(): Promise<void> {
  const request = _adminAuthState;
  if (!request) return;
  const field = pinField()!;
  if (Date.now() < request.blockedUntil) {
    field.value = '';
    setPinRefused();
    return showPinError('Заблокировано на 30 секунд после 3 неудачных попыток');
  }
  const pin = field.value.trim();
  if (pin.length !== PIN_LENGTH) return showPinError('Введите 4 цифры');
  if (pin === request.sentPin) return;
  request.sentPin = pin;
  setPinRefused(false);
  // Ask the administrator to wait. Otherwise the PIN is typed again, and its digits go into the next window.
  showPinError('PIN проверяется — подождите');
  const answer = await verifyPin(pin, request).catch((error) => console.error('submitAdminAuth:', error));
  if (request !== _adminAuthState) return;
  // Clear the field for the next PIN, unless the administrator has already begun to type it.
  if (pin === request.sentPin) {
    field.value = request.sentPin = '';
    setPinRefused();
  }
  if (!answer) showPinError('Ошибка сети');
  else if (answer.success === true) {
    closeAdminAuthModal();
    expectLateEnter();
    request.onSuccess?.({
      admin_id: answer.admin_id!,
      admin_name: answer.admin_name!,
      authorization_id: answer.authorization_id ?? null,
    });
  } else handleRefusedPin(request, answer);
}

function handleRefusedPin(request: AuthRequest, answer: AuthAnswer): void {
  request.attempts += 1;
  const modal = document.querySelector('#adminAuthModal .modal');
  modal?.classList.add('shake');
  setTimeout(() => modal?.classList.remove('shake'), 400);
  if (request.attempts >= MAX_ATTEMPTS) {
    request.blockedUntil = Date.now() + BLOCK_MS;
    showPinError('Заблокировано на 30 секунд (3 неудачные попытки)');
  } else {
    const why = answer.message || answer.error || 'Неверный PIN';
    showPinError(`${why} (попытка ${request.attempts}/${MAX_ATTEMPTS})`);
  }
}

async function verifyPin(pin: string, { actionType, details }: AuthRequest): Promise<AuthAnswer> {
  const host = window.DesktopBridge;
  const verifyOnTill = () => host!.verifyAdminPinOffline!(pin, actionType, details);
  const canVerifyOnTill = Boolean(host?.verifyAdminPinOffline);
  // The offline page is a file. Its requests can't reach the server, even if the till is online again.
  if (canVerifyOnTill && (location.protocol === 'file:' || !isOnline)) return verifyOnTill();
  const { status, answer, failure, signedOut } = await askServer<AuthAnswer>('/api/pos/verify-admin-pin', {
    body: { pin, action_type: actionType, details },
    timeoutMs: canVerifyOnTill ? SERVER_TIMEOUT_MS : BROWSER_TIMEOUT_MS,
  });
  // The host can check this PIN later, when the server is away.
  if (answer.success === true) void host?.keepAdminPin?.(answer.admin_id!, pin);
  // The host checks if the server gave no answer, or if the session has ended. Any other answer counts.
  if (canVerifyOnTill && (status === 0 || (signedOut && (await hasSessionEnded())))) return verifyOnTill();
  if (failure) throw failure;
  return answer;
}

/** Sends another request, because the status 401 may also mean that the PIN is wrong. */
async function hasSessionEnded(): Promise<boolean> {
  return (await askServer('/api/shift/current', { timeoutMs: SERVER_TIMEOUT_MS })).signedOut;
}

function pinField(): HTMLInputElement | null {
  return findById<HTMLInputElement>('adminAuthPin');
}

function clearPinField(): void {
  clearTimeout(runEndTimer);
  const field = pinField();
  if (field) field.value = '';
  setPinRefused(false);
  showPinError('');
}

function showPinError(text: string): void {
  setText('adminAuthError', text);
}
