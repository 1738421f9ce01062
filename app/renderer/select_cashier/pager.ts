/*
 * Divides the cashiers' cards into pages and filters them by name. The cards stay in the grid, and
 * `render` only hides those that are off the page or don't match. A search, a page step or a new
 * grid size changes the shared state or the space and then runs `render`, which measures the grid,
 * asks `layout` for the arrangement, corrects `page` and redraws the pager. The grid must be
 * filled and visible before `initCashierPager` is called.
 */
import { byId, makeElement } from '../lib/elements.ts';
import { countWithNoun } from '../lib/plural.ts';
import { layout } from './layout.ts';

const SEARCH_FROM = 17;
const MAX_DOTS = 12;
const SWIPE_PX = 60;
/** On a lower card, a name of two lines doesn't fit under the avatar. */
const LOW_CARD_PX = 200;

const grid = byId('grid');
const pager = byId('pager');
let page = 0;
let searchText = '';
/**
 * The cards are replaced at each reload, but the grid and the document remain. Adding the
 * listeners again would make one key press turn several pages.
 */
let hasListeners = false;

/** Call it after new cards were put into the grid. It shows their first page. */
export function initCashierPager(): void {
  page = 0;
  // This comes before `render`, because it may clear the search text by which `render` filters.
  ensureSearch(allCards().length);
  render();
  if (!hasListeners) addListeners();
  hasListeners = true;
}

function allCards(): HTMLElement[] {
  return [...grid.querySelectorAll<HTMLElement>('.cashier')];
}

function ensureSearch(count: number): void {
  const existingField = document.getElementById('search');
  // With few cards the field disappears, and its text must go too, or an invisible filter would
  // keep hiding cards. A field that already exists is kept, so its filter survives a reload.
  if (count < SEARCH_FROM) {
    existingField?.remove();
    searchText = '';
  } else if (!existingField) {
    const search = makeElement('input', {
      id: 'search',
      className: 'search',
      placeholder: 'Найти по имени',
      ariaLabel: 'Найти кассира по имени',
      autocomplete: 'off',
      spellcheck: false,
      oninput: () => {
        searchText = search.value;
        page = 0;
        render();
      },
    });
    byId('facts').prepend(search);
  }
}

function normalizeName(text: string): string {
  // Lower case comes first, so that a capital Ё is replaced too. Typing «семен» then finds
  // «Семён».
  return text.trim().toLowerCase().replaceAll('ё', 'е');
}

function render(): void {
  if (grid.hidden) return;
  const all = allCards();
  const matchingCards = all.filter((card) => normalizeName(card.title).includes(normalizeName(searchText)));
  // `layout` counts in pixels at a root font of 16. With a root font of 24 the scale is 1.5, so a
  // grid 1464 pixels wide counts as 976. The results are set in rem, which enlarges them again.
  const scale = Number.parseFloat(getComputedStyle(document.documentElement).fontSize) / 16;
  const { cols, per, ch, compact, scroll } = layout(matchingCards.length, {
    width: grid.clientWidth / scale,
    height: grid.clientHeight / scale,
  });
  const pages = Math.max(1, Math.ceil(matchingCards.length / per));
  // `go` may step past either end, and a larger window or a narrower search may leave fewer pages
  // than before.
  page = Math.min(Math.max(page, 0), pages - 1);

  grid.style.gridTemplateColumns = `repeat(${cols}, minmax(0, 17.5rem))`;
  grid.style.gridAutoRows = `${ch / 16}rem`;
  grid.classList.toggle('compact', compact);
  grid.classList.toggle('low', !compact && ch < LOW_CARD_PX);
  grid.classList.toggle('scroll', scroll);
  grid.classList.toggle('paged', pages > 1);
  // With 8 cards per page, page 1 shows the matching cards at indexes 8 to 15.
  const shownCards = new Set(matchingCards.slice(page * per, (page + 1) * per));
  for (const card of all) card.hidden = !shownCards.has(card);

  // The old notice is removed first, so repeated renders don't stack notices.
  grid.querySelector('.nobody')?.remove();
  if (!matchingCards.length && searchText.trim()) {
    const text = 'Нет кассира с таким именем. Проверьте написание или очистите поиск.';
    grid.append(makeElement('p', { className: 'nobody' }, text));
  }
  drawPager(matchingCards.length, per, pages);
}

function drawPager(count: number, per: number, pages: number): void {
  if (pages === 1) {
    pager.replaceChildren(count ? cashierCountText(count) : '');
    return;
  }
  const dots = Array.from({ length: pages }, (_, at) =>
    makeElement('i', { className: at === page ? 'current' : '' }),
  );
  // For 20 cards with 8 per page, page 2 gives 17–20 из 20. The last page ends at the count, not
  // at 24.
  const range = `${page * per + 1}–${Math.min((page + 1) * per, count)} из ${count}`;
  pager.replaceChildren(
    arrowButton('left', 'Предыдущая страница', -1, page === 0),
    ...(pages <= MAX_DOTS ? [makeElement('span', { className: 'page-dots' }, ...dots)] : []),
    makeElement('span', {}, range),
    arrowButton('right', 'Следующая страница', 1, page === pages - 1),
  );
}

function arrowButton(
  side: 'left' | 'right',
  ariaLabel: string,
  step: 1 | -1,
  disabled: boolean,
): HTMLElement {
  return makeElement(
    'button',
    { type: 'button', className: 'btn', ariaLabel, disabled, onclick: () => go(step) },
    makeElement('span', { className: `icon icon-chevron-${side}` }),
  );
}

const cashierCountText = (count: number) => countWithNoun(count, 'кассир', 'кассира', 'кассиров');

/** Shows the next or the previous page. Returns false if there is none. */
function go(step: 1 | -1): boolean {
  const pageBefore = page;
  page += step;
  // `render` moves an impossible page back into range. On the last page the number therefore ends
  // up unchanged, and the result is false.
  render();
  return page !== pageBefore;
}

function addListeners(): void {
  new ResizeObserver(render).observe(grid);

  let start: Touch | undefined;
  grid.addEventListener('touchstart', (event) => {
    start = event.changedTouches[0];
  });
  grid.addEventListener('touchend', (event) => {
    const end = event.changedTouches[0];
    if (!start || !end) return;
    const across = end.clientX - start.clientX;
    const down = end.clientY - start.clientY;
    // A swipe must be clearly horizontal: 90 pixels across and 70 down is ignored, because 1.5 ×
    // 70 = 105. Moving the finger left shows the next page.
    if (Math.abs(across) > SWIPE_PX && Math.abs(across) > 1.5 * Math.abs(down)) go(across < 0 ? 1 : -1);
  });

  const steps: Record<string, 1 | -1> = { ArrowRight: 1, PageDown: 1, ArrowLeft: -1, PageUp: -1 };
  document.addEventListener('keydown', (event) => {
    const step = steps[event.key];
    if (!step || event.ctrlKey || event.altKey || event.metaKey) return;
    // In the search field the arrow keys must keep moving the cursor.
    if (event.target instanceof HTMLInputElement) return;
    // At the first or last page the key keeps its usual effect, because no page was turned.
    if (go(step)) event.preventDefault();
  });
}
