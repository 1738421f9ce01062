/*
 * Waits for the server and opens the POS page when it answers. A timer checks silently, while the
 * button or Enter starts a check with visible messages in `retryConnection`. Escape or the back
 * button leads to the choice of a cashier instead.
 */
import { errorText } from '../../records/result.ts';
import { type Host, whenBridgeReady } from '../lib/bridge.ts';
import { byId } from '../lib/elements.ts';
import { pause } from '../lib/pause.ts';

const AUTO_CHECK_MS = 5000;
const MESSAGE_MS = 3000;

let hideTimer: ReturnType<typeof setTimeout> | undefined;

function showStatus(text: string, kind: 'busy' | 'result'): void {
  // Without this, the timer of a result shown two seconds ago would hide a newer message after one
  // more second.
  clearTimeout(hideTimer);
  byId('text').textContent = text;
  byId('line').hidden = false;
  byId('line').querySelector<HTMLElement>('.spinner')!.hidden = kind === 'result';
  // A busy line has no timer, because it must stay until the check has a result.
  if (kind === 'result') {
    hideTimer = setTimeout(() => {
      byId('line').hidden = true;
    }, MESSAGE_MS);
  }
}

async function retryConnection(host: Host): Promise<void> {
  showStatus('Проверка соединения...', 'busy');
  try {
    if ((await host.checkConnection()).online) {
      showStatus('Соединение восстановлено! Загрузка...', 'busy');
      await pause(500);
      await host.navigateTo('pos');
    } else showStatus('Сервер недоступен. Попробуйте позже.', 'result');
  } catch (error) {
    showStatus(`Ошибка: ${errorText(error)}`, 'result');
  }
}

function startPage(host: Host): void {
  const goBack = () => host.navigateTo('select_cashier');
  byId('retry').addEventListener('click', () => retryConnection(host));
  byId('back').addEventListener('click', goBack);
  document.addEventListener('keydown', (event) => {
    if (event.key === 'Escape') goBack();
    // Enter already presses a button that has the focus.
    else if (event.key === 'Enter' && !(event.target instanceof HTMLButtonElement)) retryConnection(host);
  });
  setInterval(async () => {
    try {
      // A failed navigation is caught as well, so the next tick tries again.
      if ((await host.checkConnection()).online) await host.navigateTo('pos');
    } catch {
      // The next check follows in a few seconds.
    }
  }, AUTO_CHECK_MS);
}

whenBridgeReady(startPage);
