/**
 * The local shift is a record on this computer. The till sells in it while the server can't be asked. Every
 * shift of the server is noted there, too, so that after a restart without the server the till still knows
 * whose shift it is.
 */

import type { LocalShift } from '../../../../records/people.ts';
import { errorText } from '../../../../records/result.ts';
import type { CurrentShift } from '../../globals.ts';
import { currentCashier, isDesktop } from '../../lib/context.ts';
import { showToast } from '../pos-core/index.ts';
import { closeProgress } from './close-progress.ts';
import { lockPOS, unlockPOS } from './lock.ts';
import { _scheduleShiftRecheck, _stopShiftRecheck } from './recheck.ts';
import { updateShiftDisplay } from './shift-display.ts';

/**
 * True when the till uses the local shift because the cashier's session has ended, and not because the server
 * can't be reached.
 */
let _localShiftAuthExpired = false;

export function hasLocalShiftAuthExpired(): boolean {
  return _localShiftAuthExpired;
}

export async function rememberLocalShift(shift: CurrentShift): Promise<void> {
  try {
    await window.DesktopBridge?.openLocalShift?.({
      ...openingCashierFields(),
      cash_register_id: shift.register_id ?? null,
      opened_at: shift.opened_at ?? null,
      server_shift_id: shift.id ?? null,
    });
  } catch (error) {
    console.warn('Не удалось запомнить смену локально:', errorText(error));
  }
}

function openingCashierFields() {
  const user = currentCashier();
  return { cashier_id: user?.id ?? null, cashier_name: user?.display_name || user?.full_name || '' };
}

/** Sells in the local shift without checking whose it is, because the cashier page lets in only its owner. */
export async function _useLocalShift(): Promise<void> {
  const pairedRegister = await findPairedRegister();
  const record = await findOrOpenLocalShift(pairedRegister.id);
  currentShift = {
    id: record?.server_shift_id || 0,
    local_uid: record?.uid || null,
    opened_at: record?.opened_at || new Date().toISOString(),
    is_offline: true,
    owner_cashier_id: record?.owner_cashier_id || null,
    owner_name: record?.owner_name || '',
    register_id: record?.cash_register_id || pairedRegister.id || registerIdOfPage(),
    register_name: pairedRegister.name,
  };
  updateShiftDisplay();
}

/** 0 when no register is known. */
function registerIdOfPage(): number {
  const fromDocument = typeof POS_REGISTER_ID === 'undefined' ? 0 : Number(POS_REGISTER_ID);
  return fromDocument || Number(currentCashier()?.register_id) || 0;
}

/** The register with which this computer is paired. */
async function findPairedRegister(): Promise<{ id: number | null; name: string | null }> {
  try {
    const config = await window.DesktopBridge?.getConfig?.();
    if (config?.cash_register_id) {
      return { id: config.cash_register_id, name: config.cash_register_name || null };
    }
  } catch (error) {
    console.warn('Настройки кассы не прочитаны:', errorText(error));
  }
  return { id: null, name: null };
}

async function findOrOpenLocalShift(registerId: number | null): Promise<LocalShift | null> {
  const host = window.DesktopBridge;
  if (!host?.openLocalShift) return null;
  try {
    const existing = await host.getLocalShift?.();
    if (existing?.shift) return existing.shift;
  } catch (error) {
    console.warn('Локальная смена не прочитана:', errorText(error));
  }
  try {
    // If a local shift is already open, this returns it.
    const opened = await host.openLocalShift({ ...openingCashierFields(), cash_register_id: registerId });
    return opened?.shift ?? null;
  } catch (error) {
    console.warn('Локальная смена не открыта:', errorText(error));
    return null;
  }
}

/**
 * Called when the server has not said whether there is a shift. A known shift stays in use. No new one is
 * opened on the server, because there may already be one.
 */
export async function _workWithoutServerShift(quiet: boolean, authExpired: boolean): Promise<void> {
  if (closeProgress.stage === 'done') return;
  if (!isDesktop() && authExpired) {
    _stopShiftRecheck();
    const subtitle = 'Войдите на кассу заново — продажа без входа невозможна.';
    lockPOS('Сессия кассира истекла', { subtitle, login: true });
    return;
  }
  _scheduleShiftRecheck();
  if (currentShift) {
    if (!quiet) warnOfKeptShift(authExpired);
  } else if (isDesktop()) {
    _localShiftAuthExpired = authExpired;
    await _useLocalShift();
    unlockPOS();
    if (!quiet) {
      const text = authExpired
        ? 'Сессия кассира истекла — касса продаёт, чеки уйдут на сервер сами. Закрыть смену можно после перезахода: Доп. функции, Выход'
        : 'Нет связи с сервером — касса продаёт, чеки уйдут на сервер сами';
      showToast(text, 'warning', 8000);
    }
  } else {
    const subtitle =
      'Касса в браузере без сервера продавать не может. Связь проверяем сами — касса откроется, как только сервер ответит.';
    lockPOS('Нет связи с сервером', { subtitle });
  }
}

function warnOfKeptShift(authExpired: boolean): void {
  if (!isDesktop()) showToast('Нет связи с сервером — данные смены обновятся сами', 'warning', 4000);
  else if (authExpired) {
    showToast(
      'Сессия кассира истекла — чеки сохраняются на компьютер. Перезайдите: Доп. функции, Выход',
      'warning',
      8000,
    );
  } else {
    showToast('Нет связи с сервером — касса продаёт, данные смены обновятся сами', 'warning', 4000);
  }
}

/** True when the online page sells in the local shift. Then its sales are stored on the till first. */
export function _isLocalShiftMode(): boolean {
  return !window.isOfflineMode && currentShift?.is_offline === true;
}
