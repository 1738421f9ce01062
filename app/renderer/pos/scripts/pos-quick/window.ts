import { pause } from '../../../lib/pause.ts';
import { setShown } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { createLatestTracker } from '../../lib/latest-tracker.ts';
import { listOpenWindows, setWindowOpen } from '../../lib/windows.ts';
import { askWaitingWeights } from '../pos-cart/index.ts';
import { focusSearchInput } from '../pos-core/index.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { addChosenProducts } from './add.ts';
import { drawNote, drawPage, drawTabs, fitPage, type QuickGroup } from './draw.ts';
import { takeSelection } from './selection.ts';
import { fetchQuickPage } from './source.ts';

/** The note "Загрузка..." appears after this time. If the page comes sooner, the note would only flicker. */
const LOADING_NOTE_MS = 80;
/**
 * In a browser with a slow server, the window then opens with that note. Otherwise the button would seem to do
 * nothing. The program has its own data by then.
 */
const LONGEST_OPENING_MS = 1200;

let quickCurrentCategoryId: number | null = null;
let quickCurrentPage = 1;
let quickTotalPages = 1;
/** The groups on the last page of groups that was shown. They are also the tabs. */
let groups: QuickGroup[] = [];
const nextLoad = createLatestTracker();
let isOpening = false;

defineWindow('quickProductsModal', { close: closeQuickProductsModal });

export async function openQuickProductsModal(): Promise<void> {
  // A second touch must not begin the wait anew.
  if (isOpening) return;
  isOpening = true;
  takeSelection();
  const isDrawn = await Promise.race([loadGroup(null), pause(LONGEST_OPENING_MS).then(() => true)]);
  isOpening = false;
  // While a slow server was answering, the cashier may have opened the payment or another window.
  if (!isDrawn || listOpenWindows().length > 0 || window.isPaymentWaiting?.()) return;
  dropFocus();
  setWindowOpen('quickProductsModal');
  fitPage();
}

export function closeQuickProductsModal(): void {
  nextLoad();
  dropFocus();
  setWindowOpen('quickProductsModal', false);
  focusSearchInput();
  askWaitingWeights();
}

export function applyQuickProducts(): void {
  addChosenProducts(takeSelection());
  closeQuickProductsModal();
}

export function selectQuickCategory(id: number, name: string): void {
  loadGroup({ id, name });
}

export function quickProductsBack(): void {
  loadGroup(null);
}

export function quickProductsPage(delta: number): void {
  quickCurrentPage = Math.max(1, Math.min(quickTotalPages, quickCurrentPage + delta));
  loadQuickProducts();
}

function loadGroup(group: QuickGroup | null): Promise<boolean> {
  quickCurrentCategoryId = group?.id ?? null;
  quickCurrentPage = 1;
  setShown('quickBackBtn', group !== null);
  drawTabs(groups, group, selectQuickCategory);
  return loadQuickProducts();
}

/**
 * Returns false when the cashier has asked for another page meanwhile. Then this page is not shown, because
 * the products must belong to the open tab.
 */
async function loadQuickProducts(): Promise<boolean> {
  const isLatest = nextLoad();
  const noteTimer = setTimeout(() => isLatest() && drawNote('Загрузка...'), LOADING_NOTE_MS);
  const page = await fetchQuickPage(quickCurrentCategoryId, quickCurrentPage, isLatest.signal);
  clearTimeout(noteTimer);
  if (!isLatest()) return false;
  quickTotalPages = page.pages ?? 1;
  if ('groups' in page) groups = page.groups;
  drawPage(page, selectQuickCategory);
  return true;
}
