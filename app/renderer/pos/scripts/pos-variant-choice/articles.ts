/** The window in which the cashier finds an article: goods that come in several sizes or colours. */
import type { ArticleSummary, Product } from '../../../../records/product.ts';
import { byId, makeElement } from '../../../lib/elements.ts';
import { dropFocus } from '../../lib/focus.ts';
import { formatNumber, formatWeight } from '../../lib/format.ts';
import { createLatestTracker } from '../../lib/latest-tracker.ts';
import { showReason } from '../../lib/show-reason.ts';
import { drawPager, makeTile, shrinkLongTileTexts, tileName, tileNote, tilePrice } from '../../lib/tiles.ts';
import { setWindowOpen } from '../../lib/windows.ts';
import { addToCart } from '../pos-cart/index.ts';
import { focusSearchInput, showToast } from '../pos-core/index.ts';
import { defineWindow, isSecondTouch } from '../pos-keys/index.ts';
import { withPrice } from '../pos-search/index.ts';
import { createVariantChoice } from './choice.ts';
import { photoElements } from './photo.ts';
import { _vcFetchArticles, _vcFetchVariants, _vcLocalApi } from './source.ts';
import { closeVariantChoice, showVariants } from './variants.ts';

/**
 * Each call of `searchArticles` restarts this wait, so quick typing loads one list and not one for
 * each letter.
 */
const SEARCH_DELAY_MS = 300;
const SEARCH_FIELD = 'articlesSearchInput';

let _artPage = 1;
let _artPages = 1;
let _artQuery = '';
let _artSearchTimer: ReturnType<typeof setTimeout> | undefined;
/**
 * Lists and cards are tracked apart, so turning a page does not discard an article whose variants
 * are still loading.
 */
const nextListLoad = createLatestTracker();
const nextCardLoad = createLatestTracker();
/** The article whose variants are being loaded. Another touch on it must not begin the wait anew. */
let awaitedArticle: number | undefined;

defineWindow('articlesModal', { close: closeArticlesModal });

export async function openArticlesModal(): Promise<void> {
  window.closeExtraFunctionsModal?.();
  _artPage = 1;
  _artQuery = '';
  byId<HTMLInputElement>(SEARCH_FIELD).value = '';
  drawPager('articlesPager', {});
  dropFocus();
  setWindowOpen('articlesModal');
  await loadArticles();
}

export function closeArticlesModal(): void {
  // This goes first: closing the on-screen keyboard sends the text again and so can start the
  // search timer, which the next line then stops.
  leaveSearchField();
  clearTimeout(_artSearchTimer);
  // Ignore an article that loads after this: it must neither open its window nor be sold.
  nextCardLoad();
  awaitedArticle = undefined;
  setWindowOpen('articlesModal', false);
  focusSearchInput();
}

function leaveSearchField(): void {
  if (_vkTargetInputId === SEARCH_FIELD) window.closeVirtualKeyboard?.();
  dropFocus();
}

export function searchArticles(): void {
  clearTimeout(_artSearchTimer);
  _artSearchTimer = setTimeout(() => {
    const query = byId<HTMLInputElement>(SEARCH_FIELD).value.trim();
    // The on-screen keyboard sends the same text once more when it closes.
    if (query === _artQuery) return;
    _artQuery = query;
    // The old page number may lie beyond the end of the new list, so a new query starts at page 1.
    _artPage = 1;
    loadArticles();
  }, SEARCH_DELAY_MS);
}

export function articlesPage(delta: number): void {
  // Stays between 1 and the last known page count: with 4 pages, a step forward from page 4 stays
  // at 4, and a step back from page 1 stays at 1. After a failed load the count is 1, so any step
  // leads to page 1.
  _artPage = Math.max(1, Math.min(_artPages, _artPage + delta));
  loadArticles();
}

async function loadArticles(): Promise<void> {
  const isLatest = nextListLoad();
  const area = byId('articlesTiles');
  area.replaceChildren(tileNote('Загрузка...'));
  const list = await _vcFetchArticles(_artPage, _artQuery, isLatest.signal);
  // A later page or search has begun and will draw the tiles and the pager itself. This answer
  // must not overwrite them or `_artPages`.
  if (!isLatest()) return;
  _artPages = list?.pages ?? 1;
  drawPager('articlesPager', list ?? {});
  if (!list) area.replaceChildren(loadFailureNote());
  else if (list.items?.length) area.replaceChildren(...list.items.map(articleTile));
  else area.replaceChildren(tileNote(_artQuery ? 'Ничего не найдено' : 'Артикулов нет'));
  shrinkLongTileTexts(area);
}

function loadFailureNote(): HTMLElement {
  // Here a source was at hand and still gave no list. The longer text is for a till that has
  // neither the server nor a local store of articles.
  if (isOnline || _vcLocalApi()) return tileNote('Не удалось загрузить артикулы');
  return tileNote(
    'Артикулы доступны после обновления кассы или при связи с сервером.',
    'Бирку можно отсканировать как обычно.',
  );
}

function articleTile({ id, name, price_min, price_max, stock, photo }: ArticleSummary): HTMLElement {
  // Equal bounds give one price; bounds of 500 and 700 give "500–700".
  const prices = price_min === price_max ? [price_min] : [price_min, price_max];
  const texts = makeElement(
    'span',
    { className: 'article-words' },
    tileName(name),
    tilePrice(prices.map((price) => formatNumber(price)).join('–')),
    makeElement('small', {}, stock > 0 ? `в наличии ${formatWeight(Number(stock))}` : 'нет в наличии'),
  );
  return makeTile(
    `article ${stock > 0 ? '' : 'sold-out'}`,
    // An article with only one variant is sold at the first touch. The list has just appeared under the
    // finger, so a double touch must not sell anything.
    (click) => isSecondTouch(click) || openVariantChoice(id),
    ...photoElements(photo),
    texts,
  );
}

async function openVariantChoice(articleId: number): Promise<void> {
  if (articleId === awaitedArticle) return showReason('Варианты ещё загружаются');
  awaitedArticle = articleId;
  const isLatest = nextCardLoad();
  const card = await _vcFetchVariants(articleId, isLatest.signal);
  // A touch on another article, or closing the window, has overtaken this load. `awaitedArticle`
  // then belongs to the newer touch or is already cleared, so it must be left as it is.
  if (!isLatest()) return;
  awaitedArticle = undefined;
  // Null means that no source answered. An answer without success brings its own error text, or
  // else the article counts as not found.
  if (!card?.success || !card.article) {
    showToast(card ? card.error || 'Артикул не найден' : 'Не удалось загрузить варианты', 'error');
    return;
  }
  const variants = (card.variants ?? []).map((variant) => ({
    ...variant,
    product: withPrice(variant.product),
  }));
  const others = (card.others ?? []).map(withPrice);
  // Variants and other goods are counted together. One variant and nothing else is sold at once;
  // one variant and one other product open the window. An article with neither opens it too, and a
  // note there says so.
  const [only, second] = [...variants.map(({ product }) => product), ...others];
  if (only && !second) return _vcSell(only);
  leaveSearchField();
  showVariants(
    createVariantChoice({ article: card.article, attributes: card.attributes ?? [], variants, others }),
    _vcSell,
  );
}

/**
 * Serves both the sale at first touch and the sale from the variants window, so it closes both
 * windows before the product goes to the cart.
 */
function _vcSell(product: Product): void {
  closeVariantChoice();
  closeArticlesModal();
  addToCart({ ...product });
}
