/** Every change is saved at once. A direct mode that brings no code within a minute takes itself back. */
import { errorText } from '../../../../../records/result.ts';
import { latestOnly } from '../../../lib/latest.ts';
import { showToast } from '../../pos-core/index.ts';
import { type Scanner, scanner, settings } from '../state.ts';
import { choose, chosen, fillBlock, renderBlock, say } from './block.ts';

const REVERT_AFTER_MS = 60_000;
const WHILE_LISTENING_MS = 5000;

/** A probe or a search is under way. */
export const listening = { isBusy: false };

let revertTimer: ReturnType<typeof setTimeout> | undefined;
const newSave = latestOnly();

/** Answers whether the choice is now in force. A port that has just brought a code needs no trial. */
export async function saveScannerHwConfig(isProved = false): Promise<boolean> {
  const host = scanner();
  const choice = chosen();
  if (!host) return false;
  renderBlock();
  if (choice.mode === 'serial' && !choice.port) {
    say('Сначала выберите порт или нажмите «Найти сканер».', 'warning');
    return false;
  }
  const isLatest = newSave();
  say('Сохраняю...');
  try {
    const answer = await host.saveConfig(choice);
    if (!answer.unsaved) Object.assign(settings, choice);
    if (!isLatest()) return false;
    if (answer.unsaved) await fillBlock(host);
    if (!answer.ok) say(`⚠ ${answer.error || 'Не удалось открыть порт'}`, 'error');
    else if (choice.mode === 'trap') {
      clearTimeout(revertTimer);
      say('✓ Вернулись к обычному режиму — сканер снова печатает в поле поиска, COM-порт закрыт.', 'success');
      showToast('Вернул обычный режим — как было');
    } else if (isProved) clearTimeout(revertTimer);
    else {
      say(
        `✓ Порт ${choice.port} открыт на ${choice.baud}. Сканируйте — код пойдёт в кассу. Если за минуту ничего не придёт, касса вернёт обычный режим сама.`,
        'success',
      );
      await armAutoRevert(host);
    }
    return answer.ok;
  } catch (error) {
    say(`⚠ Ошибка: ${errorText(error)}`, 'error');
    return false;
  }
}

export function onScannerHwModeChange(): Promise<boolean> {
  return saveScannerHwConfig();
}

export function cancelScannerDirectMode(): Promise<boolean> {
  choose('trap');
  return saveScannerHwConfig();
}

async function codesSoFar(host: Scanner): Promise<number | undefined> {
  const status = await host.status().catch(() => undefined);
  return status && (status.stats?.codes ?? 0);
}

async function armAutoRevert(host: Scanner): Promise<void> {
  clearTimeout(revertTimer);
  const before = (await codesSoFar(host)) ?? 0;
  const checkIn = (ms: number) => {
    clearTimeout(revertTimer);
    revertTimer = setTimeout(check, ms);
  };
  async function check(): Promise<void> {
    // The cashier is still looking for the port, and a save would end her search.
    if (listening.isBusy) return checkIn(WHILE_LISTENING_MS);
    const now = await codesSoFar(host);
    if (chosen().mode !== 'serial' || now === undefined || now > before) return;
    void cancelScannerDirectMode();
    say('⚠ За минуту прямой режим не принял ни одного кода — вернул обычный режим.', 'warning');
    showToast('Прямой режим ничего не принял — вернул как было', 'warning');
  }
  checkIn(REVERT_AFTER_MS);
}
