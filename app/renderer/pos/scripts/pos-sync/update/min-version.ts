/** A till below the server's minimum hears of it at every page load, and may put the update off three times. */
import { make } from '../../../../lib/elements.ts';
import { writeText } from '../../../lib/storage.ts';
import { track } from '../../../lib/track.ts';
import { checkForAppUpdates } from './download.ts';
import {
  _minVerDefers,
  comparePosVersions,
  getMinCashierVersion,
  MIN_VERSION_DEFER_KEY,
  MIN_VERSION_MAX_DEFERS,
} from './minimum.ts';
import { closeUpdateModal, fillUpdateWindow, key, line, mainKey, versionLine, whenFree } from './window.ts';

const CHECK_AFTER_MS = 2000;
const WHY =
  'В вашей версии есть ошибки, которые уже исправлены. Из-за них часть чеков может не дойти до ОФД, а коды маркировки — записаться неверно.';
const HARMLESS = 'Обновление занимает около минуты. Смена, чеки, отложки и остатки останутся на месте.';

export function startMinVersionCheck(): void {
  if (window.DesktopBridge) setTimeout(checkMinCashierVersion, CHECK_AFTER_MS);
}

export async function checkMinCashierVersion(): Promise<void> {
  const host = window.DesktopBridge;
  if (!host?.getAppVersion) return;
  try {
    const required = getMinCashierVersion();
    const current = required && (await host.getAppVersion());
    if (!current) return;
    window._posBelowMinVersion = comparePosVersions(current, required) < 0;
    if (!window._posBelowMinVersion) return writeText(MIN_VERSION_DEFER_KEY, null);
    const register = window.posScannerRegister ?? '';
    track('pos.version.below_min', { current, required, register });
    whenFree(() => showMinVersionModal(current, required), 60_000, 5);
  } catch (error) {
    console.error('Проверка минимальной версии:', error);
  }
}

export function showMinVersionModal(current: string, required: string): void {
  const plain = (version: string) => version.replace(/[^\d.]/g, '');
  const used = _minVerDefers();
  const left = Math.max(0, MIN_VERSION_MAX_DEFERS - used);
  fillUpdateWindow(
    [
      versionLine('Ваша версия: ', plain(current), 'too-old'),
      versionLine('Нужна не ниже: ', plain(required), 'wanted'),
      line(WHY),
      line(HARMLESS, 'update-small'),
      left > 0
        ? deferrals(used)
        : line('Отсрочки закончились — обновите кассу, чтобы продолжить работу без ограничений', 'note'),
    ],
    [
      mainKey('Обновить сейчас', checkForAppUpdates),
      ...(left > 0 ? [key(`Позже (осталось ${left})`, deferMinVersion)] : []),
    ],
    'Требуется обновление кассы',
  );
}

function deferrals(used: number): HTMLElement {
  const marks = Array.from({ length: MIN_VERSION_MAX_DEFERS }, (_, at) =>
    make('i', { className: at < used ? 'used' : '' }),
  );
  return make(
    'p',
    { className: 'update-deferrals' },
    ...marks,
    `Отложено ${used} из ${MIN_VERSION_MAX_DEFERS}`,
  );
}

/** Only this key costs a deferral: neither Escape nor an update that fails. */
export function deferMinVersion(): void {
  const count = Math.min(_minVerDefers() + 1, MIN_VERSION_MAX_DEFERS);
  writeText(MIN_VERSION_DEFER_KEY, String(count));
  track('pos.version.deferred', { count });
  closeUpdateModal();
}
