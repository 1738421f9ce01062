import type { LocalShift, SelectedCashier } from '../../records/people.ts';
import { errorText } from '../../records/result.ts';
import { type Host, whenBridge } from '../lib/bridge.ts';
import { byId, make } from '../lib/elements.ts';
import { fullscreenKey } from '../lib/fullscreen-key.ts';
import { buildCards, offlineCard, onlineCard, type Situation } from './cards.ts';
import { initCashierPager } from './pager.ts';

type Block = 'loading' | 'error' | 'empty' | 'grid';

let host: Host | undefined;

async function initApi(bridge: Host): Promise<void> {
  host = bridge;
  try {
    const { cash_register_name } = await bridge.getConfig();
    byId('register').textContent = cash_register_name;
    byId('register').hidden = !cash_register_name;
  } catch (error) {
    console.error('The configuration could not be read', error);
  }
  await loadCashiers();
}

function showOnly(block: Block): void {
  for (const id of ['loading', 'error', 'empty', 'grid']) byId(id).hidden = id !== block;
  if (block !== 'grid') byId('pager').replaceChildren();
}

function showError(text: string): void {
  byId('errorText').textContent = text;
  showOnly('error');
}

async function loadCashiers(): Promise<void> {
  if (!host) return showError('Приложение не инициализировано. Перезапустите программу.');
  showOnly('loading');
  try {
    const situation = await readSituation(host);
    byId('offline').hidden = situation.isOnline;
    showWarning(situation);
    const answer = situation.isOnline ? await host.getCashiers() : await host.getCashiersOffline();
    if (!situation.isOnline) await showLastSync(host);
    if (!answer.success) {
      // A server that has just died: the till then shows the cashiers that it knows itself.
      if (situation.isOnline && !(await host.checkConnection()).online) return await loadCashiers();
      return showError(answer.error || 'Ошибка загрузки кассиров');
    }
    showCashiers((answer.cashiers ?? []).map(situation.isOnline ? onlineCard : offlineCard), situation);
  } catch (error) {
    showError(`Ошибка: ${errorText(error)}`);
  }
}

async function readSituation(bridge: Host): Promise<Situation> {
  const isOnline = (await bridge.getOnlineStatus()).online;
  let localShift: LocalShift | null = null;
  try {
    localShift = (await bridge.getLocalShift?.())?.shift ?? null;
  } catch (error) {
    console.error('The local shift could not be read', error);
  }
  return {
    isOnline,
    localShift,
    localShiftTime: hoursAndMinutes(localShift?.opened_at),
    lastOnlineCashier: isOnline ? null : await bridge.getLastOnlineCashier(),
  };
}

/** In the computer's own time zone; empty for what is no time. */
function hoursAndMinutes(moment: string | undefined): string {
  const date = new Date(moment ?? '');
  return Number.isNaN(date.getTime()) ? '' : date.toTimeString().slice(0, 5);
}

/** Says why the other cards can't be chosen. */
function showWarning({ isOnline, localShift, localShiftTime, lastOnlineCashier }: Situation): void {
  const text = byId('warningText');
  byId('warning').hidden = isOnline;
  if (localShift?.owner_name) {
    text.replaceChildren(
      'На этой кассе открыта смена — ',
      make('strong', {}, localShift.owner_name),
      localShiftTime && `, с ${localShiftTime}`,
      '. Другой кассир сможет работать после её закрытия.',
    );
  } else if (lastOnlineCashier?.cashier_id) {
    text.replaceChildren(
      'В оффлайн-режиме работать может только последний активный кассир — ',
      make('strong', {}, lastOnlineCashier.cashier_name),
    );
  } else byId('warning').hidden = true;
}

async function showLastSync(bridge: Host): Promise<void> {
  const { lastSyncTime } = await bridge.getDbInfo();
  const [, day, time] = /^(\S+), (\d\d:\d\d)/.exec(lastSyncTime ?? '') ?? [];
  if (day) byId('lastSync').replaceChildren('Последняя синхронизация: ', make('span', {}, `${day} ${time}`));
}

function showCashiers(cashiers: SelectedCashier[], situation: Situation): void {
  if (!cashiers.length) {
    showOnly('empty');
    return;
  }
  byId('grid').replaceChildren(...buildCards(cashiers, situation, selectCashier));
  showOnly('grid');
  initCashierPager();
}

async function selectCashier(card: SelectedCashier): Promise<void> {
  try {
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
fullscreenKey();
whenBridge(initApi);
