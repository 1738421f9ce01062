/*
 * Lets a cashier be chosen and then opens the PIN page. When the bridge is ready, `initApi` keeps
 * the host and calls `loadCashiers`, which reads the sign-in state first, because that state
 * decides where the list comes from and how its cards are built. One of four blocks is visible at
 * a time, and a failure while loading or choosing ends in the error block. Until `host` is set,
 * the buttons for settings and closing do nothing.
 */
import type { LocalShift, SelectedCashier } from '../../records/people.ts';
import { errorText } from '../../records/result.ts';
import { type Host, whenBridgeReady } from '../lib/bridge.ts';
import { byId, makeElement } from '../lib/elements.ts';
import { listenToFullscreenKey } from '../lib/fullscreen-key.ts';
import { buildCards, type SignInState, toOfflineCard, toOnlineCard } from './cards.ts';
import { initCashierPager } from './pager.ts';

type BlockId = 'loading' | 'error' | 'empty' | 'grid';

let host: Host | undefined;

async function initApi(bridge: Host): Promise<void> {
  host = bridge;
  // A failure here is only logged: the register's name is decoration, and the cashiers must load
  // without it.
  try {
    const { cash_register_name } = await bridge.getConfig();
    byId('register').textContent = cash_register_name;
    byId('register').hidden = !cash_register_name;
  } catch (error) {
    console.error('The configuration could not be read', error);
  }
  await loadCashiers();
}

function showBlock(block: BlockId): void {
  for (const id of ['loading', 'error', 'empty', 'grid']) byId(id).hidden = id !== block;
  // The pager belongs to the cards, so it is emptied with any other block. `initCashierPager`
  // draws it again.
  if (block !== 'grid') byId('pager').replaceChildren();
}

function showError(text: string): void {
  byId('errorText').textContent = text;
  showBlock('error');
}

async function loadCashiers(): Promise<void> {
  if (!host) return showError('Приложение не инициализировано. Перезапустите программу.');
  showBlock('loading');
  try {
    // This one snapshot also picks the converter of the cards below, so the list and its converter
    // match even if the connection changes during the request.
    const signInState = await readSignInState(host);
    byId('offline').hidden = signInState.isOnline;
    showShiftWarning(signInState);
    const answer = signInState.isOnline ? await host.getCashiers() : await host.getCashiersOffline();
    if (!signInState.isOnline) await showLastSync(host);
    if (!answer.success) {
      // If the connection has just broken, start again: the till then shows the cashiers
      // from its local database.
      if (signInState.isOnline && !(await host.checkConnection()).online) return await loadCashiers();
      return showError(answer.error || 'Ошибка загрузки кассиров');
    }
    showCashiers(
      (answer.cashiers ?? []).map(signInState.isOnline ? toOnlineCard : toOfflineCard),
      signInState,
    );
  } catch (error) {
    showError(`Ошибка: ${errorText(error)}`);
  }
}

/**
 * Failing to read the local shift is tolerated and counts as no shift. Any other failure goes up
 * to `loadCashiers`, which shows it.
 */
async function readSignInState(bridge: Host): Promise<SignInState> {
  const isOnline = (await bridge.getOnlineStatus()).online;
  let localShift: LocalShift | null = null;
  try {
    // A host may lack `getLocalShift`. The result is then null, as it is without an open shift.
    localShift = (await bridge.getLocalShift?.())?.shift ?? null;
  } catch (error) {
    console.error('The local shift could not be read', error);
  }
  return {
    isOnline,
    localShift,
    localShiftTime: formatHoursAndMinutes(localShift?.opened_at),
    lastOnlineCashier: isOnline ? null : await bridge.getLastOnlineCashier(),
  };
}

/** In the computer's time zone. Empty if `moment` is not a date. */
function formatHoursAndMinutes(moment: string | undefined): string {
  // `toTimeString` begins with hours, minutes and seconds, so 09:05:30 is cut to 09:05.
  const date = new Date(moment ?? '');
  return Number.isNaN(date.getTime()) ? '' : date.toTimeString().slice(0, 5);
}

/** Explains why only one cashier may sign in while the till is offline. Online the warning is hidden. */
function showShiftWarning({ isOnline, localShift, localShiftTime, lastOnlineCashier }: SignInState): void {
  const text = byId('warningText');
  byId('warning').hidden = isOnline;
  // An open shift takes precedence over the last online cashier. This branch can also run online,
  // but the warning then stays hidden by the line above.
  if (localShift?.owner_name) {
    text.replaceChildren(
      'На этой кассе открыта смена — ',
      makeElement('strong', {}, localShift.owner_name),
      localShiftTime && `, с ${localShiftTime}`,
      '. Другой кассир сможет работать после её закрытия.',
    );
  } else if (lastOnlineCashier?.cashier_id) {
    text.replaceChildren(
      'В оффлайн-режиме работать может только последний активный кассир — ',
      makeElement('strong', {}, lastOnlineCashier.cashier_name),
    );
  } else byId('warning').hidden = true;
}

async function showLastSync(bridge: Host): Promise<void> {
  const { lastSyncTime } = await bridge.getDbInfo();
  // Takes the day before the comma and the hours and minutes after it, and drops the seconds. A
  // text of another form gives no `day`, and the element stays as it was.
  const [, day, time] = /^(\S+), (\d\d:\d\d)/.exec(lastSyncTime ?? '') ?? [];
  if (day)
    byId('lastSync').replaceChildren('Последняя синхронизация: ', makeElement('span', {}, `${day} ${time}`));
}

function showCashiers(cashiers: SelectedCashier[], signInState: SignInState): void {
  if (!cashiers.length) {
    showBlock('empty');
    return;
  }
  byId('grid').replaceChildren(...buildCards(cashiers, signInState, selectCashier));
  // The grid must be visible before the pager starts: `render` returns early for a hidden grid,
  // which has no size to measure.
  showBlock('grid');
  initCashierPager();
}

async function selectCashier(card: SelectedCashier): Promise<void> {
  try {
    // The choice is stored before the PIN page opens. If storing fails, the page stays here and
    // shows the error.
    await host?.setSelectedCashier(card);
    await host?.navigateTo('pin');
  } catch (error) {
    showError(`Ошибка: ${errorText(error)}`);
  }
}

byId('settings').addEventListener('click', () => host?.navigateTo('setup'));
byId('refresh').addEventListener('click', loadCashiers);
byId('close').addEventListener('click', () => host?.exitApp());
document.addEventListener('keydown', (event) => {
  if (!event.ctrlKey || event.key !== 'q') return;
  event.preventDefault();
  host?.exitApp();
});
listenToFullscreenKey();
whenBridgeReady(initApi);
