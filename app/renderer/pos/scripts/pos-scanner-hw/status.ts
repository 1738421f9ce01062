import { byId } from '../../../lib/elements.ts';
import { isDesktop } from '../../lib/context.ts';
import { setText } from '../../lib/dom.ts';
import { setState } from '../../lib/state-line.ts';
import { isOpen } from '../../lib/windows.ts';
import { focusKeeperEnabled, oneDecimal, WINDOW } from './state.ts';
import { agoText, countsText, loadStats } from './stats.ts';

/** Of the last scan that was typed into the search field. */
let lastSpeed: number | undefined;

export function rememberSpeed(perChar: number): void {
  lastSpeed = oneDecimal(perChar);
}

/** Only while it is seen: every scan passes here on its way to the receipt. */
export function renderStatus(): void {
  if (!isOpen(WINDOW)) return;
  const stats = loadStats();
  const speed = lastSpeed === undefined ? [] : [`${lastSpeed} мс/символ`];
  const parts = [
    `Последний скан: ${agoText(stats.last_at)}`,
    ...speed,
    `сегодня принято: ${countsText(stats)}`,
  ];
  setText('shwStatusLine', parts.join(' · '));

  const isOn = focusKeeperEnabled();
  byId<HTMLInputElement>('shwFocusKeeper').checked = isOn;
  if (!isDesktop()) {
    setState(
      'shwFocusState',
      'В браузере курсор не удерживаем — на планшетах это поднимает экранную клавиатуру.',
    );
  } else if (isOn) {
    const text =
      '✓ Курсор держится в поле поиска — скан попадает в кассу напрямую, как в любой другой программе.';
    setState('shwFocusState', text, 'success');
  } else {
    setState(
      'shwFocusState',
      'Выключено: сканы будет подбирать аварийная ловушка (как до обновления).',
      'warning',
    );
  }
}
