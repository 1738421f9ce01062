/** "Проверить порт" and "Найти сканер": the host listens while the cashier scans. */
import { errorText } from '../../../../../records/result.ts';
import { type Scanner, scanner, settings } from '../state.ts';
import { chosen, fillBlock, say } from './block.ts';
import { listening, saveScannerHwConfig } from './save.ts';

const PROBE_MS = 8000;
const SEARCH_MS = 20_000;

/**
 * The flag is set before the first `await`, so a quick second click finds it and stops. `catch`
 * turns a failure into a message, and the flag is then cleared.
 */
async function alone(work: (host: Scanner) => Promise<void>): Promise<void> {
  const host = scanner();
  if (!host || listening.isBusy) return;
  listening.isBusy = true;
  await work(host).catch((error) => say(`⚠ Ошибка: ${errorText(error)}`, 'error'));
  listening.isBusy = false;
}

export function probeScannerPort(): Promise<void> {
  return alone(async (host) => {
    const { port, baud } = chosen();
    if (!port) return say('Сначала выберите порт.', 'warning');
    say(`⏳ Слушаю ${port} 8 секунд — отсканируйте штрихкод...`);
    const heard = await host.probe({ port, baud, ms: PROBE_MS });
    if (!heard?.ok) return say(`⚠ ${heard?.error || 'Не удалось открыть порт'}`, 'error');
    // The verdict is shown even when no bytes came. The text that was heard is added only if there
    // was some.
    const message = heard.bytes
      ? `Пришло ${heard.bytes} байт: «${heard.text}». ${heard.verdict}`
      : heard.verdict;
    if (heard.readable) say(`✓ ${message}`, 'success');
    else say(`⚠ ${message}`, 'warning');
  });
}

export function findScannerPort(): Promise<void> {
  return alone(async (host) => {
    say('⏳ Ищу сканер: отсканируйте любой штрихкод (жду до 20 секунд)...');
    const found = await host.find({ waitMs: SEARCH_MS });
    if (!found?.ok) return say(`⚠ ${found?.error || 'Сканер не найден'}`, 'warning');
    const { port, baud, sample } = found;
    // The found values pass through `settings` into the controls, from which `saveScannerHwConfig`
    // reads them. Saving before `fillBlock` would store the old choice.
    Object.assign(settings, { port, baud });
    await fillBlock(host, 'serial');
    // A proved save shows no success text of its own, so the message below replaces "Сохраняю...".
    // After a failed save, this return keeps the error visible.
    if (!(await saveScannerHwConfig(true))) return;
    say(
      `✓ Сканер найден на ${port} @ ${baud}${sample ? ` (прочитано: ${sample})` : ''}. Режим сохранён.`,
      'success',
    );
  });
}
