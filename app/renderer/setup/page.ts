/*
 * Connects the till to a shop and binds it to one of the shop's cash registers. By hand,
 * `testConnection` checks the typed values, saves them and opens step 2, where choosing a register
 * saves it and opens the loading page. The way by code runs in `pairing.ts`, which receives the
 * same host from `loadConfig` and `showStep1` as its way back. Failures appear in the status line
 * of the step where they happen, and the user can try again.
 */
import { errorText } from '../../records/result.ts';
import { type Host, whenBridgeReady } from '../lib/bridge.ts';
import { byId, makeElement } from '../lib/elements.ts';
import { pause } from '../lib/pause.ts';
import { listenToPairing, setPairingHost, showStepCode } from './pairing.ts';
import { saveShopConnection, throwUnlessSaved } from './save-connection.ts';
import { clearOrRestoreToken, fields, fillFields, isStepShown, showStatus, showStep } from './screen.ts';
import { PAIR_DEFAULT_SERVERS } from './servers.ts';

/**
 * How long a success message stays readable before the page moves on.
 */
const READING_MS = 1000;

let host: Host | undefined;

async function loadConfig(bridge: Host): Promise<void> {
  host = bridge;
  // The pairing step keeps its own reference to the host. Without this call, a typed code would be
  // refused as if the program had not started.
  setPairingHost(bridge);
  try {
    const config = await bridge.getConfig();
    fillFields(config.server_url, config.shop_code, config.token);
    if (config.cash_register_name)
      byId('current').textContent = `Текущая касса: ${config.cash_register_name}`;
    const connected = config.server_url && config.shop_code && config.token;
    // If the till already has a register, the cashier may only have looked at the settings and can go back.
    byId('leave').hidden = !connected || !config.cash_register_id;
    // A connection without a register means that setup stopped halfway, so it continues with the
    // choice of the register.
    if (connected && !config.cash_register_id) await showStep2(bridge);
  } catch (error) {
    console.error('The configuration could not be read', error);
  }
}

function showStep1(): void {
  showStep('step1');
}

async function testConnection(): Promise<void> {
  const serverUrl = fields.server.value.trim();
  const shopCode = fields.shopCode.value.trim();
  const token = fields.token.value.trim();
  if (!serverUrl || !shopCode || !token) return showStatus('status1', 'error', 'Заполните все поля');
  if (!host) {
    return showStatus('status1', 'error', 'Приложение не инициализировано. Перезапустите программу.');
  }
  const button = byId<HTMLButtonElement>('test');
  // The button stays disabled during the test and the saving, including the time in which the user
  // decides about unsent records. Errors are caught below, so it is always enabled again.
  button.disabled = true;
  button.replaceChildren(makeElement('span', { className: 'spinner' }), 'Проверка...');
  showStatus('status1', 'loading', 'Подключение к серверу...');
  let connected = false;
  try {
    const answer = await host.testConnection(serverUrl, shopCode, token);
    if (answer.success) {
      showStatus('status1', 'success', `Подключено к магазину: ${answer.shop_name || shopCode}`);
      // A missing or zero `store_id` is saved as 1.
      connected = await saveConnection(host, serverUrl, shopCode, token, answer.store_id || 1);
    } else showStatus('status1', 'error', answer.message || 'Ошибка подключения');
  } catch (error) {
    showStatus('status1', 'error', `Ошибка: ${errorText(error)}`);
  }
  button.disabled = false;
  button.replaceChildren('Проверить подключение');
  if (!connected) return;
  await pause(READING_MS);
  // During the pause the user may have switched to the code step, and step 2 must not replace it.
  if (isStepShown('step1')) await showStep2(host);
}

/**
 * Reports a failure as false instead of throwing. The status line then says that saving failed,
 * and `testConnection` doesn't overwrite it with its own error.
 */
async function saveConnection(
  bridge: Host,
  ...connection: [string, string, string, number]
): Promise<boolean> {
  try {
    await saveShopConnection(bridge, 'status1', ...connection);
    return true;
  } catch (error) {
    showStatus('status1', 'error', `Не удалось сохранить настройки: ${errorText(error)}`);
    return false;
  }
}

async function showStep2(bridge: Host): Promise<void> {
  showStep('step2');
  // Buttons from an earlier visit are removed first, so that a failed request doesn't leave the
  // registers of another shop on the screen.
  byId('registers').replaceChildren();
  showStatus('status2', 'loading', 'Загрузка списка касс...');
  try {
    const answer = await bridge.getCashRegisters();
    if (!answer.success) return showStatus('status2', 'error', answer.error || 'Ошибка загрузки касс');
    renderRegisters(bridge, answer.registers ?? []);
    showStatus('status2', '');
  } catch (error) {
    showStatus('status2', 'error', `Ошибка: ${errorText(error)}`);
  }
}

function renderRegisters(bridge: Host, registers: { id: number; name: string }[]): void {
  const cards = registers.map(({ id, name }) =>
    makeElement(
      'button',
      { type: 'button', className: 'btn', onclick: () => selectRegister(bridge, id, name) },
      name,
    ),
  );
  byId('registers').replaceChildren(
    ...(cards.length ? cards : ['Нет доступных касс в этом магазине. Создайте кассу в настройках.']),
  );
}

async function selectRegister(bridge: Host, id: number, name: string): Promise<void> {
  try {
    // A refusal becomes an exception here, so it is shown like a broken call, and the loading page
    // opens only after a successful save.
    throwUnlessSaved(await bridge.saveCashRegister(id, name));
    showStatus('status2', 'success', `Касса ${name} привязана к устройству`);
    await pause(READING_MS);
    await bridge.navigateTo('loading');
  } catch (error) {
    showStatus('status2', 'error', `Ошибка сохранения: ${errorText(error)}`);
  }
}

/**
 * Step 2 leads back to step 1. From step 1 the page is left only while the `leave` button is
 * visible, so Escape can't skip an unfinished setup.
 */
function goBack(): void {
  if (isStepShown('step2')) showStep1();
  else if (!byId('leave').hidden) host?.navigateTo('select_cashier');
}

fields.server.placeholder = PAIR_DEFAULT_SERVERS[0] ?? '';
// Runs at each change of the address, so the token leaves the form as soon as the address names
// another server.
fields.server.addEventListener('input', clearOrRestoreToken);
byId('byCode').addEventListener('click', showStepCode);
for (const id of ['registerBack', 'leave']) byId(id).addEventListener('click', goBack);
byId('manual').addEventListener('submit', (event) => {
  // Without this, the browser would submit the form itself and reload the page.
  event.preventDefault();
  testConnection();
});
byId('close').addEventListener('click', () => host?.exitApp?.());
listenToPairing(showStep1);
// The listener in `pairing.ts` was added just before, so it sees Escape first and may already have
// shown step 1. Without the check of `defaultPrevented`, the same key press would then also leave
// the page.
document.addEventListener('keydown', (event) => {
  // On the code step `pairing.ts` handles Escape.
  if (event.key === 'Escape' && !event.defaultPrevented && !isStepShown('stepCode')) goBack();
});
whenBridgeReady(loadConfig);
