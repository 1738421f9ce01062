/**
 * Some actions need a shift on the server. Without it they are refused, and a notice tells the cashier when
 * they will work again.
 */
import { showToast } from '../pos-core/index.ts';
import { checkCurrentShift } from './check-shift.ts';
import { _isLocalShiftMode, hasLocalShiftAuthExpired } from './local-shift.ts';

interface RefusalTexts {
  /** For the online page while it sells in the local shift. */
  local: string;
  /** For the offline page: `offline` while there is no connection, and `offer` when it is back. */
  offline: string;
  offer: string;
}

const CLOSE_TEXTS = {
  local: 'Нет связи с сервером — закрыть смену можно, когда связь вернётся',
  offer: 'Закрытие смены недоступно в оффлайн-режиме, но интернет уже есть.',
};

const refusalTexts = {
  closeWindow: {
    ...CLOSE_TEXTS,
    offline: 'Закрытие смены недоступно в оффлайн режиме. Дождитесь восстановления связи.',
  },
  close: { ...CLOSE_TEXTS, offline: 'Закрытие смены недоступно в оффлайн режиме' },
  cash: {
    local: 'Нет связи с сервером — внесение и изъятие станут доступны, когда связь вернётся',
    offline: 'Внесение и изъятие недоступны в оффлайн режиме',
    offer: 'Внесение и изъятие недоступны в оффлайн-режиме, но интернет уже есть.',
  },
  xReport: {
    local: 'Нет связи с сервером — X-отчёт будет доступен, когда связь вернётся',
    offline: 'X-отчёт доступен только онлайн',
    offer: 'X-отчёт недоступен в оффлайн-режиме, но интернет уже есть.',
  },
} satisfies Record<string, RefusalTexts>;

/** Returns true when the action is not possible now. A notice has then told the cashier. */
export async function refuseWithoutServer(action: keyof typeof refusalTexts): Promise<boolean> {
  const { local, offline, offer } = refusalTexts[action];
  if (_localShiftGate(local)) return true;
  if (!window.isOfflineMode) return false;
  await offlineGateOfferOnline(offline, offer);
  return true;
}

function _localShiftGate(msg: string): boolean {
  if (!_isLocalShiftMode()) return false;
  const text = hasLocalShiftAuthExpired()
    ? 'Сессия кассира истекла — перезайдите: Доп. функции, Выход. Продавать можно и сейчас'
    : msg;
  showToast(text, 'warning', 6000);
  // If the server answers again, this check replaces the local shift, and the next attempt succeeds.
  checkCurrentShift({ quiet: true });
  return true;
}

async function offlineGateOfferOnline(fallbackMsg: string, leadText: string): Promise<void> {
  let online = Boolean(isOnline);
  try {
    online = (await window.DesktopBridge?.getOnlineStatus?.())?.online ?? online;
  } catch {
    // The host has not answered, so use what the page knows.
  }
  if (online && window.offerGoOnline) window.offerGoOnline('gate', leadText);
  else showToast(fallbackMsg, 'warning');
}
