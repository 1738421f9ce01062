/*
 * Connects the till by a code of six digits. Digits from the number keys on the page and from the
 * keyboard collect in `pairDigits`, and the last one starts `pairSubmit`. It sends the code to the
 * servers in turn, checks the answer, saves the connection and then the register, and opens the
 * loading page. `pairBusy` blocks input meanwhile, and a failure on the way goes through
 * `pairFail`, which unlocks it. `setPairingHost` must run before a code can be sent.
 */
import { errorText } from '../../records/result.ts';
import type { Host } from '../lib/bridge.ts';
import { byId } from '../lib/elements.ts';
import { listenToNumberKeys } from '../lib/number-keys.ts';
import { pause } from '../lib/pause.ts';
import { digitOrKey } from '../pos/lib/keys.ts';
import { saveShopConnection, throwUnlessSaved } from './save-connection.ts';
import { fields, fillFields, isStepShown, type StatusKind, showStatus, showStep } from './screen.ts';
import { PAIR_DEFAULT_SERVERS, pairServers, serverToSave } from './servers.ts';

const CODE_LENGTH = 6;
/**
 * The limit applies to each server separately, so two silent servers take about 30 seconds.
 */
const ANSWER_TIMEOUT_MS = 15_000;
const WRONG_CODE_SHOWN_MS = 1500;

/** Every field may be missing, because any server may answer at a typed address. */
type PairAnswer = Partial<
  Record<'error' | 'server_url' | 'shop_code' | 'token' | 'shop_name', string> & {
    success: boolean;
    store_id: number;
    cash_register: { id?: number; name?: string } | null;
  }
>;

const digitBoxes = byId('boxes');
let host: Host | undefined;
let pairDigits = '';
/** True while a code is checked. It stays true after a success, because the page needs no more input. */
let pairBusy = false;
let wrongTimer: ReturnType<typeof setTimeout> | undefined;

export function setPairingHost(bridge: Host): void {
  host = bridge;
}

export function showStepCode(): void {
  showStep('stepCode');
  pairReset();
  const [first] = pairServers(fields.server.value);
  // The server is named only if the code will go first to another one than the usual default.
  byId('server').textContent = first === PAIR_DEFAULT_SERVERS[0] ? '' : `Сервер: ${first}`;
  // Digits are caught on the whole document, so no field needs the focus.
  (document.activeElement as HTMLElement | null)?.blur();
}

function pairReset(): void {
  pairDigits = '';
  setPairBusy(false);
  pairStatus('');
  pairRender();
}

function setPairBusy(busy: boolean): void {
  pairBusy = busy;
  byId('numberKeys').classList.toggle('waiting', busy);
  byId<HTMLButtonElement>('codeBack').disabled = busy;
}

function pairStatus(kind: StatusKind, text = ''): void {
  showStatus('statusCode', kind, text);
}

/** Draws the typed digits, and removes the marks of a failed code. */
function pairRender(): void {
  // A digit typed soon after a failure lands here before the timer does. Without this, the old
  // timer would still fire later and redraw the boxes for nothing.
  clearTimeout(wrongTimer);
  digitBoxes.className = 'boxes';
  for (const [at, box] of [...digitBoxes.children].entries()) {
    box.textContent = pairDigits[at] ?? '';
    // After two digits, boxes 0 and 1 are filled and box 2 is active. After six, no box is active.
    box.className = at < pairDigits.length ? 'filled' : at === pairDigits.length ? 'active' : '';
  }
}

function pairAddDigit(digit: string): void {
  // Without the length check, a further digit could start a second request.
  if (pairBusy || pairDigits.length === CODE_LENGTH) return;
  pairDigits += digit;
  pairRender();
  if (pairDigits.length === CODE_LENGTH) pairSubmit();
}

function pairBackspace(): void {
  if (pairBusy) return;
  pairDigits = pairDigits.slice(0, -1);
  pairRender();
}

function pairClear(): void {
  if (pairBusy) return;
  pairDigits = '';
  pairRender();
}

/** The failed code stays visible for a moment, but a new one can be typed immediately. */
function pairFail(message: string): void {
  setPairBusy(false);
  // The boxes aren't redrawn here. They keep showing the failed digits until the timer or the next
  // key calls `pairRender`.
  pairDigits = '';
  digitBoxes.className = 'boxes wrong shake';
  pairStatus('error', message);
  clearTimeout(wrongTimer);
  wrongTimer = setTimeout(pairRender, WRONG_CODE_SHOWN_MS);
}

async function pairSubmit(): Promise<void> {
  if (!host) return pairFail('Приложение не инициализировано. Перезапустите программу.');
  setPairBusy(true);
  pairStatus('loading', 'Проверка…');
  const reply = await sendCodeToServersInTurn(host, pairDigits);
  if (!reply) return pairFail('Нет связи с сервером. Проверьте интернет и попробуйте ещё раз.');

  const { server, status, answer } = reply;
  // A status of 200 isn't enough, because a server that knows nothing of pairing may also answer
  // with it.
  if (status !== 200 || answer.success !== true) {
    return pairFail(answer.error || `Ошибка сервера (${status})`);
  }
  const { shop_code, token, cash_register: register } = answer;
  // These values are checked before anything is saved, so an incomplete answer leaves the settings
  // unchanged. A register with the id 0 counts as missing.
  if (!shop_code || !token || !register?.id) {
    return pairFail('Сервер вернул неполные данные. Попробуйте ещё раз или введите вручную.');
  }
  // The address named in the answer is used only if `serverToSave` accepts it. Otherwise the
  // server that answered is saved.
  const serverUrl = serverToSave(answer.server_url, server);
  // The code can't be used again. If saving fails, the cashier can try again by hand with these fields.
  fillFields(serverUrl, shop_code, token);
  try {
    // If the till has unsent records, this waits for the user's decision, and input stays blocked
    // until then.
    await saveShopConnection(host, 'statusCode', serverUrl, shop_code, token, answer.store_id || 1);
    // The register follows the connection. If only this step fails, nothing here takes back the
    // connection saved above.
    throwUnlessSaved(await host.saveCashRegister(register.id, register.name ?? ''));
  } catch (error) {
    return pairFail(`Не удалось сохранить настройки: ${errorText(error)}`);
  }
  digitBoxes.className = 'boxes accepted';
  pairStatus('success', `Подключено: ${answer.shop_name || shop_code} · ${register.name || 'касса'}`);
  await pause(1200);
  await host.navigateTo('loading');
}

interface PairReply {
  server: string;
  status: number;
  answer: PairAnswer;
}

/** Asks one server after the other. The first answer counts, even if it is a refusal. */
async function sendCodeToServersInTurn(bridge: Host, code: string): Promise<PairReply | null> {
  for (const server of pairServers(fields.server.value)) {
    try {
      // `fetch` doesn't reject for an HTTP error, so a 404 also ends the loop. Only a failed or
      // timed-out request leads to the next server.
      return { server, ...(await pairFetch(bridge, server, code)) };
    } catch (error) {
      console.warn(`No answer from ${server}`, error);
    }
  }
  return null;
}

async function pairFetch(bridge: Host, server: string, code: string): Promise<Omit<PairReply, 'server'>> {
  const aborter = new AbortController();
  const timer = setTimeout(() => aborter.abort(), ANSWER_TIMEOUT_MS);
  try {
    const response = await fetch(`${server}/api/cashier-app/pair`, {
      method: 'POST',
      // With plain text, the browser sends the request without first asking the server for permission (CORS).
      headers: { 'Content-Type': 'text/plain' },
      body: JSON.stringify({ code, app_version: await readAppVersion(bridge) }),
      signal: aborter.signal,
    });
    // A body that isn't JSON becomes an empty answer. An error page with the status 500 is thus
    // reported by its status instead of counting as no connection.
    const answer = await response.json().catch(() => null);
    return { status: response.status, answer: answer ?? {} };
  } finally {
    // The timer is cleared only after the body was read, so the limit also covers a server that
    // stalls in the middle of its answer.
    clearTimeout(timer);
  }
}

/**
 * The version only accompanies the code. If it can't be read, an empty text is sent and pairing
 * goes on.
 */
async function readAppVersion(bridge: Host): Promise<string> {
  try {
    return String(await bridge.getAppVersion());
  } catch {
    return '';
  }
}

export function listenToPairing(goBack: () => void): void {
  listenToNumberKeys({ digit: pairAddDigit, back: pairBackspace, clear: pairClear });
  byId('codeBack').addEventListener('click', goBack);
  document.addEventListener('keydown', (event) => {
    // The listener stays on the document for the life of the page, so it must ignore keys typed in
    // the other steps. Combinations such as Ctrl+1 are left to the browser.
    if (!isStepShown('stepCode') || event.ctrlKey || event.altKey || event.metaKey) return;
    const key = digitOrKey(event);
    if (/^\d$/.test(key)) pairAddDigit(key);
    else if (event.key === 'Backspace') pairBackspace();
    else if (event.key === 'Delete') pairClear();
    else if (event.key === 'Escape' && !pairBusy) goBack();
    else return;
    // Reached only for keys handled above. It also marks Escape as used, which the setup page
    // checks before it goes back itself.
    event.preventDefault();
  });
}
