/**
 * If the program is older than the server's minimum version, the cashier is told at every page load. The
 * cashier can postpone the update three times.
 */
import { makeElement } from '../../../../lib/elements.ts';
import { writeStoredText } from '../../../lib/storage.ts';
import { trackEvent } from '../../../lib/track-event.ts';
import { checkForAppUpdates } from './download.ts';
import {
  _minVerDefers,
  comparePosVersions,
  getMinCashierVersion,
  MIN_VERSION_DEFER_KEY,
  MIN_VERSION_MAX_DEFERS,
} from './min-version-storage.ts';
import {
  closeUpdateModal,
  fillUpdateWindow,
  makeMainUpdateButton,
  makeUpdateButton,
  paragraph,
  runWhenFree,
  versionLine,
} from './window.ts';

const CHECK_AFTER_MS = 2000;
const WHY_UPDATE_TEXT =
  'В вашей версии есть ошибки, которые уже исправлены. Из-за них часть чеков может не дойти до ОФД, а коды маркировки — записаться неверно.';
const SAFE_UPDATE_TEXT =
  'Обновление занимает около минуты. Смена, чеки, отложки и остатки останутся на месте.';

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
    if (!window._posBelowMinVersion) return writeStoredText(MIN_VERSION_DEFER_KEY, null);
    const register = window.posScannerRegister ?? '';
    trackEvent('pos.version.below_min', { current, required, register });
    runWhenFree(() => showMinVersionModal(current, required), 60_000, 5);
  } catch (error) {
    console.error('Проверка минимальной версии:', error);
  }
}

export function showMinVersionModal(current: string, required: string): void {
  const digitsAndDots = (version: string) => version.replace(/[^\d.]/g, '');
  const usedDeferrals = _minVerDefers();
  const deferralsLeft = Math.max(0, MIN_VERSION_MAX_DEFERS - usedDeferrals);
  fillUpdateWindow(
    [
      versionLine('Ваша версия: ', digitsAndDots(current), 'too-old'),
      versionLine('Нужна не ниже: ', digitsAndDots(required), 'wanted'),
      paragraph(WHY_UPDATE_TEXT),
      paragraph(SAFE_UPDATE_TEXT, 'update-small'),
      deferralsLeft > 0
        ? makeDeferralMarks(usedDeferrals)
        : paragraph('Отсрочки закончились — обновите кассу, чтобы продолжить работу без ограничений', 'note'),
    ],
    [
      makeMainUpdateButton('Обновить сейчас', checkForAppUpdates),
      ...(deferralsLeft > 0 ? [makeUpdateButton(`Позже (осталось ${deferralsLeft})`, deferMinVersion)] : []),
    ],
    'Требуется обновление кассы',
  );
}

function makeDeferralMarks(usedDeferrals: number): HTMLElement {
  const marks = Array.from({ length: MIN_VERSION_MAX_DEFERS }, (_, at) =>
    makeElement('i', { className: at < usedDeferrals ? 'used' : '' }),
  );
  return makeElement(
    'p',
    { className: 'update-deferrals' },
    ...marks,
    `Отложено ${usedDeferrals} из ${MIN_VERSION_MAX_DEFERS}`,
  );
}

/** Called by the button "Позже". Escape and a failed update don't count as a postponement. */
export function deferMinVersion(): void {
  const count = Math.min(_minVerDefers() + 1, MIN_VERSION_MAX_DEFERS);
  writeStoredText(MIN_VERSION_DEFER_KEY, String(count));
  trackEvent('pos.version.deferred', { count });
  closeUpdateModal();
}
