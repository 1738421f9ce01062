/*
 * Takes the till from a blank start to its next page. The pages are updated first, then the local
 * database is opened and the connection is checked. Online, the data is synchronised with the
 * server; offline, the local data is only counted. Both branches answer whether work can begin:
 * true leads on after a pause, while false or an exception leaves buttons on the screen. Each step
 * is awaited before the next one, so the status text and the bar describe the step that is
 * running.
 */
import { errorText, type IpcResult, type SyncResult } from '../../records/result.ts';
import { type Host, whenBridgeReady } from '../lib/bridge.ts';
import { byId, makeElement } from '../lib/elements.ts';
import { listenToFullscreenKey } from '../lib/fullscreen-key.ts';
import { pause } from '../lib/pause.ts';
import { rendererUpdateStep } from './renderer-update.ts';
import {
  hideProgress,
  setProgress,
  setStatus,
  showCount,
  showFinalStatus,
  showOfflineMark,
} from './screen.ts';
import { catalogueSummary } from './summary.ts';

const READING_MS = 2000;

async function startLoading(host: Host): Promise<void> {
  try {
    setStatus('Проверка обновлений...');
    setProgress(3);
    // The update step has already called `location.reload()`, so nothing more may start in the old
    // page.
    if ((await rendererUpdateStep(host)) === 'reloading') return;

    setStatus('Инициализация базы данных...');
    setProgress(10);
    // An answer with `success: false` doesn't stop the start here. `synchroniseData` counts it
    // among the failed steps.
    const database = await host.initDatabase();

    setStatus('Проверка соединения с сервером...');
    setProgress(20);
    const { online } = await host.checkConnection();
    const ready = online ? await synchroniseData(host, database) : await showAndCheckLocalData(host);
    // With a server, the cashier may go on even after a failed sync, so `online` decides whether
    // that button is visible.
    if (!ready) return showStoppedButtons(host, online);
  } catch (error) {
    showFinalStatus('Ошибка инициализации', errorText(error));
    showOfflineMark();
    // Here the second argument stays false, so the button for going on is hidden after an
    // exception.
    return showStoppedButtons(host);
  }
  await pause(READING_MS);
  await goToNextPage(host);
}

/** Shows buttons after a failed start. Without them the full-screen till could only be switched off. */
function showStoppedButtons(host: Host, canSellOnline = false): void {
  byId('onward').hidden = !canSellOnline;
  byId('onward').onclick = () => goToNextPage(host);
  byId('close').onclick = () => host.exitApp();
  byId('again').onclick = () => location.reload();
  byId('stopped').hidden = false;
  // An element that isn't displayed can't take the focus, so the block is made visible first.
  byId('again').focus();
}

/** Returns whether the local data is enough to work without the server. */
async function showAndCheckLocalData(host: Host): Promise<boolean> {
  showFinalStatus('Нет соединения с сервером', 'Работа в оффлайн режиме');
  setProgress(100);
  showOfflineMark();
  const info = await host.getDbInfo();
  if (!info) return false;
  const cashiers = await host.getCashiersCount();
  const customers = await host.getCustomersCount();
  byId('statsHeader').textContent = 'В локальной базе (оффлайн)';
  showCount('products', info.productsCount);
  showCount('cashiers', cashiers?.count);
  showCount('customers', customers?.count);
  // Customers are not required. With 500 products and 0 cashiers the result is false, and a
  // missing count fails the comparison, too.
  if (info.productsCount > 0 && cashiers?.count > 0) {
    showFinalStatus('Готово к работе', 'Используются данные из последней синхронизации');
    return true;
  }
  showFinalStatus('Нет локальных данных', 'Необходимо подключение к серверу для первой синхронизации');
  return false;
}

/** Returns false if the sync has failed and the local data is not enough to sell without the server. */
async function synchroniseData(host: Host, database: IpcResult): Promise<boolean> {
  setStatus('Проверка обновлений товаров...');
  setProgress(40);
  const catalogue = await host.smartSyncProducts();
  // A `count` of 0 falls through to `total`. After a failed download the number stays undefined.
  const downloadedCount = catalogue.success ? catalogue.count || catalogue.total : undefined;

  setStatus('Синхронизация кассиров...');
  setProgress(50);
  // This call is not wrapped in `tryStep`: an exception ends the whole start in `startLoading`,
  // while an error inside the answer lets the other steps run.
  const cashiers = await host.syncCashiers();
  if (cashiers.error) console.error('The cashiers did not come down:', cashiers.error);
  const cashiersCount = await syncedOrLocalCount(cashiers, () => host.getCashiersCount());
  showCount('cashiers', cashiersCount);

  setStatus('Синхронизация быстрых товаров...');
  setProgress(55);
  const quickProducts = await tryStep(() => host.syncQuickProducts());
  showCount('quick', quickProducts?.products);

  setStatus('Синхронизация клиентов...');
  setProgress(65);
  const customers = await tryStep(() => host.syncCustomers());
  showCount('customers', await syncedOrLocalCount(customers, () => host.getCustomersCount()));
  await tryStep(() => host.syncLoyaltyMembers?.());

  setStatus('Синхронизация продаж...');
  setProgress(80);
  const saleUpload = await host.syncOfflineSales();

  setStatus('Загрузка истории продаж...');
  setProgress(95);
  await tryStep(() => host.syncShiftSales());

  const info = await tryStep(() => host.getDbInfo());
  // The database's number comes first unless it is 0. With 0 there and 300 downloaded, the page
  // shows 300. With 0 there and a failed download it shows 0, and only if both are unknown a dash.
  const products = info?.productsCount || (downloadedCount ?? info?.productsCount);
  showCount('products', products);
  showSyncSummary(catalogue, saleUpload);
  // Only an explicit `success: false` counts as a failure. Customers and quick products are left
  // out because the till can start without them, and unsent sales are reported by `showSyncEnd`.
  const failedStep = [database, catalogue, cashiers].find((step) => step?.success === false);
  if (!failedStep) {
    showSyncEnd(saleUpload);
    return true;
  }
  const hasData = Boolean(products && cashiersCount);
  const consequence = hasData
    ? 'Используются данные из последней синхронизации'
    : 'Без связи с сервером касса продавать не сможет';
  // The filter drops a missing error text, so the sentence doesn't end with a stray separator.
  showFinalStatus('Синхронизация не удалась', [consequence, failedStep.error].filter(Boolean).join('. '));
  hideProgress();
  return hasData;
}

/** Unsent sales don't stop the start, but the cashier must know that the server doesn't have them yet. */
function showSyncEnd(sales: SyncResult): void {
  // An upload can succeed as a whole and still report errors for some sales.
  if (sales.success && !sales.errors) {
    showFinalStatus('Синхронизация завершена!');
    setProgress(100);
    return;
  }
  showFinalStatus('Отправлены не все продажи', 'Они сохранены на этом компьютере, касса отправит их сама');
  hideProgress();
}

/**
 * If a list could not be downloaded, the till still has its older list. Then the entries
 * of that list are counted.
 */
async function syncedOrLocalCount(
  syncResult: SyncResult | undefined,
  readLocalCount: () => Promise<{ count: number }>,
): Promise<number | undefined> {
  // After a success the count is taken as it is, even 0. A local count of 0 becomes undefined,
  // which the page shows as a dash.
  return syncResult?.success ? syncResult.count : (await tryStep(readLocalCount))?.count || undefined;
}

/** Runs a step that is not necessary for the start. A failure is logged, and the start goes on. */
async function tryStep<Answer>(step: () => Promise<Answer>): Promise<Answer | undefined> {
  try {
    return await step();
  } catch (error) {
    console.error('A step of the synchronisation failed', error);
    return undefined;
  }
}

function showSyncSummary(catalogue: SyncResult, sales: SyncResult): void {
  const summary = catalogueSummary(catalogue);
  if (!summary) return;
  // Two figures become '', bold, ', ', bold: the index 0 is falsy, so no comma precedes the first
  // one.
  const figures = summary.figures.flatMap((figure, at) => [
    at ? ', ' : '',
    makeElement('strong', {}, figure),
  ]);
  byId('summaryMain').replaceChildren(summary.lead, ...figures);
  const badge = byId('badge');
  badge.textContent = summary.badge;
  badge.hidden = !summary.badge;
  // A badge such as "+5/~2" gets the class, but "~2" doesn't, because it has no new products.
  badge.classList.toggle('new', summary.badge.startsWith('+'));
  // A missing `synced` becomes NaN, which is not greater than 0, so the line is left out.
  if (Number(sales.synced) > 0) {
    byId('summaryMore').textContent = `Отправлено ${sales.synced} оффлайн-продаж на сервер`;
  }
  byId('summary').hidden = false;
}

async function goToNextPage(host: Host): Promise<void> {
  const cashier = await host.getSelectedCashier();
  // If a cashier is still selected, the choice of a cashier is skipped.
  await host.navigateTo(cashier?.id ? 'pos' : 'select_cashier');
}

listenToFullscreenKey();
whenBridgeReady(startLoading);
