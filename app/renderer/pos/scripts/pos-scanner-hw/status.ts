import { byId } from '../../../lib/elements.ts';
import { isDesktop } from '../../lib/context.ts';
import { setText } from '../../lib/dom.ts';
import { showStateLine } from '../../lib/state-line.ts';
import { isWindowOpen } from '../../lib/windows.ts';
import { isFocusKeeperOn, roundToOneDecimal, SCANNER_WINDOW } from './state.ts';
import { agoText, loadStats, scanCountsText } from './stats.ts';

/** Milliseconds per character of the last scan that was typed into the search field. */
let lastSpeed: number | undefined;

export function rememberScanSpeed(perChar: number): void {
  lastSpeed = roundToOneDecimal(perChar);
}

/**
 * Every scan calls this before its goods are on the receipt. To save time, it does nothing while the scanner
 * window is closed.
 */
export function renderStatus(): void {
  if (!isWindowOpen(SCANNER_WINDOW)) return;
  const stats = loadStats();
  const speed = lastSpeed === undefined ? [] : [`${lastSpeed} мс/символ`];
  const parts = [
    `Последний скан: ${agoText(stats.last_at)}`,
    ...speed,
    `сегодня принято: ${scanCountsText(stats)}`,
  ];
  setText('shwStatusLine', parts.join(' · '));

  const isOn = isFocusKeeperOn();
  byId<HTMLInputElement>('shwFocusKeeper').checked = isOn;
  if (!isDesktop()) {
    showStateLine(
      'shwFocusState',
      'В браузере курсор не удерживаем — на планшетах это поднимает экранную клавиатуру.',
    );
  } else if (isOn) {
    const text =
      '✓ Курсор держится в поле поиска — скан попадает в кассу напрямую, как в любой другой программе.';
    showStateLine('shwFocusState', text, 'success');
  } else {
    showStateLine(
      'shwFocusState',
      'Выключено: сканы будет подбирать аварийная ловушка (как до обновления).',
      'warning',
    );
  }
}
