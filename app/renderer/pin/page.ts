/*
 * Collects a PIN from the number keys or the keyboard and signs in the chosen cashier. The fourth
 * digit starts `submitPin`, which waits for the cashier to be loaded and then asks the server or,
 * without a connection, has the host check the PIN locally. Success ends in `openPos`, and a
 * refusal in `showError`, which empties `pin` for the next try. While `isProcessing` is true,
 * deleting and Escape are blocked, because both checks read the shared `pin`.
 */
import type { SelectedCashier } from '../../records/people.ts';
import { errorText } from '../../records/result.ts';
import { type Host, whenBridgeReady } from '../lib/bridge.ts';
import { byId } from '../lib/elements.ts';
import { getInitials } from '../lib/initials.ts';
import { listenToNumberKeys } from '../lib/number-keys.ts';
import { addPinDigit, sendWhenTyped, setPinRefused } from '../lib/pin-digits.ts';
import { digitOrKey } from '../pos/lib/keys.ts';

const PIN_LENGTH = 4;
const ERROR_MS = 1500;
const READING_MS_PER_LETTER = 60;
/** A message with at most this many letters fits on one line between the dots and the number keys. */
const ONE_LINE_LENGTH = 30;
const POLL_MS = 3000;

const dots = byId('dots');
const errorLine = byId('error');
const busyOverlay = byId('busy');

let host: Host | undefined;
let cashier: SelectedCashier | null = null;
/** Resolves when `cashier` is known. A quick cashier may have typed the PIN before that. */
let cashierLoaded: Promise<void> | undefined;
let pin = '';
let isOnline = true;
let isProcessing = false;
/** The POS page is loading. With a slow server this takes a while, and Escape still leads back. */
let isLeaving = false;
let dotsTimer: ReturnType<typeof setTimeout> | undefined;
let errorTimer: ReturnType<typeof setTimeout> | undefined;

function initApi(bridge: Host): void {
  host = bridge;
  // The error is handled before the promise is stored, so waiting for it in `submitPin` doesn't
  // throw.
  cashierLoaded = loadCashier(bridge).catch((error) =>
    console.error('The chosen cashier could not be read', error),
  );
  // If the host has no `getConfig`, the optional call skips the rest of the chain, too.
  bridge
    .getConfig?.()
    .then((config) => {
      byId('register').textContent = config.cash_register_name;
    })
    .catch((error) => console.error('The configuration could not be read', error));
  bridge.onOnlineStatusChanged?.((status) => updateOnlineStatus(status.online));
  // Polling keeps `isOnline` current even if the host doesn't offer the event above.
  setInterval(async () => {
    try {
      updateOnlineStatus((await bridge.getOnlineStatus()).online);
    } catch (error) {
      console.error('The online state could not be read', error);
    }
  }, POLL_MS);
}

function updateOnlineStatus(online: boolean): void {
  isOnline = online;
  byId('offline').hidden = online;
}

async function loadCashier(bridge: Host): Promise<void> {
  cashier = await bridge.getSelectedCashier();
  if (!cashier) return goBack();
  byId('name').textContent = cashier.name ?? '';
  byId('avatar').textContent = getInitials(cashier.name);
  updateOnlineStatus((await bridge.getOnlineStatus()).online);
}

function drawDots(): void {
  clearTimeout(dotsTimer);
  // With two digits typed, the dots 0 and 1 are filled. Replacing the whole class name also
  // removes `wrong` after an error.
  for (const [at, dot] of [...dots.children].entries()) dot.className = at < pin.length ? 'filled' : '';
  dots.classList.remove('shake');
}

function addDigit(digit: string): void {
  const next = addPinDigit(pin, digit);
  // Null means that the digit was not accepted, so neither the PIN nor the dots change.
  if (next === null) return;
  pin = next;
  drawDots();
  if (pin.length === PIN_LENGTH) sendWhenTyped(submitPin);
}

function removeDigit(): void {
  if (isProcessing || !pin) return;
  setPinRefused(false);
  pin = pin.slice(0, -1);
  drawDots();
}

function clearPin(): void {
  if (isProcessing) return;
  setPinRefused(false);
  pin = '';
  drawDots();
}

async function submitPin(): Promise<void> {
  setPinRefused(false);
  errorLine.hidden = true;
  if (!host) return showError('Приложение не инициализировано');
  isProcessing = true;
  busyOverlay.classList.add('show');
  try {
    await cashierLoaded;
    if (!cashier) return;
    // The last polled state can be some seconds old, so it is read again before the way to sign in
    // is chosen.
    updateOnlineStatus((await host.getOnlineStatus()).online);
    if (isOnline) await signInOnline(host, cashier);
    else await signInOffline(host, cashier);
  } catch (error) {
    showError(`Ошибка: ${errorText(error)}`);
  } finally {
    // After a successful sign-in the overlay stays until the POS page replaces this one.
    // `isProcessing` is reset all the same, so Escape works during a slow load.
    busyOverlay.classList.toggle('show', isLeaving);
    isProcessing = false;
  }
}

async function signInOnline(bridge: Host, chosen: SelectedCashier): Promise<void> {
  const answer = await bridge.login(chosen.id, pin);
  if (answer.success) return openPos(bridge);
  if (!answer.is_unanswered) return showError('Неверный PIN');
  // The server has not refused the PIN. So the till checks the PIN itself.
  updateOnlineStatus((await bridge.checkConnection()).online);
  await signInOffline(bridge, chosen);
}

async function signInOffline(bridge: Host, chosen: SelectedCashier): Promise<void> {
  const answer = await bridge.verifyCashierPinOffline(chosen.id, pin);
  if (!answer.success) {
    // The till's local list may lack a cashier or a PIN that was added on the server after the last sync.
    return showError(
      answer.obstacle ??
        'Нет связи с сервером. PIN сверяется по ранее загруженным данным — если кассира создали только что, дождитесь связи и перезапустите программу',
    );
  }
  // If the answer names no cashier, the chosen one is used. An empty `display_name` falls through
  // to `name` and then to `username`, while `??` replaces a register id only if it is null or
  // undefined.
  const { id, display_name, name, username, register_id } = answer.cashier ?? chosen;
  await bridge.setSelectedCashier({
    id,
    name: display_name || name || (username as string),
    register_id: register_id ?? chosen.register_id ?? null,
    offline: true,
  });
  await openPos(bridge);
}

async function openPos(bridge: Host): Promise<void> {
  await bridge.navigateTo('pos');
  // This is set only after the navigation call has succeeded. If it rejects, `submitPin` shows the
  // error and removes the overlay.
  isLeaving = true;
}

/** The message stays visible for a moment, but the next PIN can be typed immediately. */
function showError(message: string): void {
  // The PIN is emptied at once, but the dots stay filled and marked as wrong until the timer or
  // the next digit redraws them.
  pin = '';
  setPinRefused();
  errorLine.textContent = message;
  errorLine.hidden = false;
  // `after` moves the existing element. The 12 characters of "Неверный PIN" fit under the dots,
  // while a longer message goes below `signIn`.
  (message.length <= ONE_LINE_LENGTH ? dots : byId('signIn')).after(errorLine);
  for (const dot of dots.children) dot.classList.add('wrong');
  dots.classList.add('shake');
  clearTimeout(dotsTimer);
  dotsTimer = setTimeout(drawDots, ERROR_MS);
  clearTimeout(errorTimer);
  // Long messages stay longer: 100 characters give 6000 ms, but 12 would give only 720 ms, so the
  // minimum of 1500 ms applies.
  errorTimer = setTimeout(
    () => {
      errorLine.hidden = true;
    },
    Math.max(ERROR_MS, message.length * READING_MS_PER_LETTER),
  );
}

async function goBack(): Promise<void> {
  if (!host) return;
  setPinRefused(false);
  try {
    // A failed logout is only logged, so the cashier can still leave this page.
    await host.logout();
  } catch (error) {
    console.error('The session could not be ended', error);
  }
  await host.navigateTo('select_cashier');
}

listenToNumberKeys({ digit: addDigit, back: removeDigit, clear: clearPin });
byId('other').addEventListener('click', goBack);
document.addEventListener('keydown', (event) => {
  // Combinations such as Ctrl+C must not count as the key C, which clears the PIN.
  if (event.ctrlKey || event.altKey || event.metaKey) return;
  const key = digitOrKey(event);
  if (/^\d$/.test(key)) addDigit(key);
  else if (event.key === 'Backspace') removeDigit();
  else if (event.key.toLowerCase() === 'c') clearPin();
  else if (event.key === 'Escape' && !isProcessing) goBack();
});
whenBridgeReady(initApi);
