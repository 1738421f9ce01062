import type { Host } from '../lib/bridge.ts';
import { byId } from '../lib/elements.ts';
import { pause } from '../lib/pause.ts';
import { setProgress, setStatus, showFinalStatus } from './screen.ts';

const CHECK_TIMEOUT_MS = 15_000;
const DOWNLOAD_TIMEOUT_MS = 60_000;
const TIMEOUT_ERROR = new Error('timeout');

/**
 * Installs newer pages before anything else starts. After an error the till starts with the pages that it
 * has. After a timeout the cashier chooses between that and another try.
 */
export async function rendererUpdateStep(host: Host): Promise<'reloading' | 'done'> {
  if (typeof host.checkRendererUpdate !== 'function') return 'done';
  for (;;) {
    const outcome = await tryRendererUpdate(host).catch((error) => {
      if (error === TIMEOUT_ERROR) return 'stuck' as const;
      console.error('The page bundle could not be updated', error);
      return 'done' as const;
    });
    if (outcome !== 'stuck') return outcome;
    if ((await askStuck()) === 'continue') {
      setStatus('Запуск на текущей версии...');
      return 'done';
    }
  }
}

async function tryRendererUpdate(host: Host): Promise<'reloading' | 'done' | 'stuck'> {
  const update = await withTimeout(host.checkRendererUpdate(), CHECK_TIMEOUT_MS);
  if (update?.hasUpdate !== true || !update.url) return 'done';

  const megabytes = update.size ? (update.size / 1024 / 1024).toFixed(1) : '?';
  setStatus(`Обновление интерфейса (${megabytes} МБ)...`);
  setProgress(5);
  // After a timeout the host still downloads and reports progress. That must not
  // change the bar of later steps.
  let isWaiting = true;
  host.onRendererDownloadProgress?.((percent) => {
    if (isWaiting) setProgress(Math.round(3 + percent * 0.05));
  });
  const download = host.downloadRendererUpdate(update.url, update.latestVersion ?? '');
  const answer = await withTimeout(download, DOWNLOAD_TIMEOUT_MS).finally(() => {
    isWaiting = false;
  });
  if (answer?.success !== true) return /timeout/i.test(String(answer?.error)) ? 'stuck' : 'done';

  setStatus('Обновление установлено!');
  setProgress(8);
  await pause(500);
  location.reload();
  return 'reloading';
}

/** Rejects after `ms`. It doesn't stop the work of the host. */
function withTimeout<Answer>(promise: Promise<Answer>, ms: number): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(TIMEOUT_ERROR), ms);
    promise.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}

function askStuck(): Promise<'retry' | 'continue'> {
  showFinalStatus('Обновление интерфейса не загрузилось', 'Выберите, что делать');
  byId('stuck').hidden = false;
  return new Promise((resolve) => {
    for (const choice of ['retry', 'continue'] as const) {
      byId(choice).onclick = () => {
        byId('stuck').hidden = true;
        resolve(choice);
      };
    }
  });
}
