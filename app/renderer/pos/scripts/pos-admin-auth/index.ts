/**
 * The PIN of an administrator or shift senior before a critical action. The shop server checks it; without the
 * server the program checks it against its own database.
 */

import type { AdminAuth } from '../../../../records/people.ts';
import { addPinDigit, sendWhenTyped, setPinRefused } from '../../../lib/pin-digits.ts';
import { findById, setText } from '../../lib/dom.ts';
import { digitOrKey, HAND_KEY_MS, isCharacterKey } from '../../lib/keys.ts';
import { askServer } from '../../lib/server.ts';
import { listOpenWindows, showWindow } from '../../lib/windows.ts';
import { endToasts, focusSearchInput, posClientToken } from '../pos-core/index.ts';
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
/** A silent server holds up the queue no longer: the program then checks by itself. */
const SERVER_TIMEOUT_MS = 3000;
/** A browser has nobody else to ask. */
const BROWSER_TIMEOUT_MS = 10_000;
/** The next key of a scanner has come by then. */
const KEY_RUN_END_MS = 100;

interface AuthRequest {
  actionType: string;
  details: Record<string, unknown>;
  onSuccess: ((auth: AdminAuth) => void) | null;
  attempts: number;
  blockedUntil: number;
  /** The PIN whose answer is under way: a hasty key behind it is no second attempt, one that was erased first is. */
  sentPin: string;
}

type AuthAnswer = Partial<AdminAuth> & { success?: boolean; message?: string; error?: string };

/** What the open window asks for. An answer that comes after it has changed is dropped. */
let _adminAuthState: AuthRequest | null = null;
/** What stood in the field before the keys that are coming one right after the other. */
let textBeforeRun = '';
let runEndTimer: ReturnType<typeof setTimeout> | undefined;
/** Goods that she has scanned while he was on his way. */
let ignoredCode = '';

// Closed, not only hidden: the answer to a check that is under way must find the request gone.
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
  showWindow('adminAuthModal');
  setTimeout(() => pinField()?.focus(), 50);
}

export function closeAdminAuthModal(): void {
  showWindow('adminAuthModal', false);
  // A badge's Enter would make a code of it in the window below.
  forgetKeys();
  clearPinField();
  _adminAuthState = null;
  focusSearchInput();
  endToasts('ignored');
  // She has looked at the goods, not at the screen. What is scanned over a receipt of the past is no sale.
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

/** Every character is the PIN's, wherever the cursor is: in the product search everybody would read it. */
function handlePinKey(event: KeyboardEvent): boolean {
  const key = digitOrKey(event);
  const mayBeScanned = isCharacterKey(event);
  // Without Num Lock a digit of the number block is no character.
  if (!mayBeScanned && key !== 'Backspace' && key === event.key) return false;
  clearTimeout(runEndTimer);
  if (!mayBeScanned) adminAuthNumpad(key === 'Backspace' ? 'back' : key);
  else {
    const field = pinField()!;
    // A whole one has been tried, or has just become part of a code.
    if (keyRun(HAND_KEY_MS).text.length === 1)
      textBeforeRun = field.value.length < PIN_LENGTH ? field.value : '';
    if (/\d/.test(key)) field.value = addPinDigit(field.value, key) ?? field.value;
    runEndTimer = setTimeout(handleRunEnd, KEY_RUN_END_MS);
  }
  return true;
}

function handleRunEnd(): void {
  const field = pinField()!;
  const { textByKeyPosition } = keyRun(HAND_KEY_MS);
  if (textByKeyPosition.length >= PIN_LENGTH) {
    field.value = textBeforeRun;
    handleScannedCode(textByKeyPosition);
  } else onAdminAuthInput();
}

/** A badge has four digits. Whatever is longer are goods: tried as a PIN, three of them would lock the owner out. */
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

/** Four digits confirm themselves. */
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
  // Typed once more, its digits would fall into the window that it opens.
  showPinError('PIN проверяется — подождите');
  const answer = await verifyPin(pin, request).catch((error) => console.error('submitAdminAuth:', error));
  if (request !== _adminAuthState) return;
  // The next digit begins the next PIN, unless he has begun it already.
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
  } else countFailedAttempt(request, answer);
}

function countFailedAttempt(request: AuthRequest, answer: AuthAnswer): void {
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
  // A page opened from a file has no server behind its paths, even when the network is back.
  if (canVerifyOnTill && (location.protocol === 'file:' || !isOnline)) return verifyOnTill();
  const { status, answer, failure } = await askServer<AuthAnswer>('/api/pos/verify-admin-pin', {
    body: { pin, action_type: actionType, details, client_token: posClientToken() },
    timeoutMs: canVerifyOnTill ? SERVER_TIMEOUT_MS : BROWSER_TIMEOUT_MS,
  });
  if (!failure) return answer;
  // Only a request that got no answer; whatever the server said stands.
  if (canVerifyOnTill && status === 0) return verifyOnTill();
  throw failure;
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
