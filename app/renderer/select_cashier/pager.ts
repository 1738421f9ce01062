import { byId, make } from '../lib/elements.ts';
import { counted } from '../lib/plural.ts';
import { layout } from './layout.ts';

const SEARCH_FROM = 17;
const MOST_DOTS = 12;
const SWIPE_PX = 60;
/** Below this height a name of two lines has no room under the avatar. */
const LOW_PX = 200;

const grid = byId('grid');
const pager = byId('pager');
let page = 0;
let wanted = '';
let wired = false;

/** Shows the cards just put into the grid from their first page on. */
export function initCashierPager(): void {
  page = 0;
  ensureSearch(cards().length);
  render();
  if (!wired) wire();
  wired = true;
}

function cards(): HTMLElement[] {
  return [...grid.querySelectorAll<HTMLElement>('.cashier')];
}

function ensureSearch(count: number): void {
  const present = document.getElementById('search');
  if (count < SEARCH_FROM) {
    present?.remove();
    wanted = '';
  } else if (!present) {
    const search = make('input', {
      id: 'search',
      className: 'search',
      placeholder: 'Найти по имени',
      ariaLabel: 'Найти кассира по имени',
      autocomplete: 'off',
      spellcheck: false,
      oninput: () => {
        wanted = search.value;
        page = 0;
        render();
      },
    });
    byId('facts').prepend(search);
  }
}

function plain(text: string): string {
  return text.trim().toLowerCase().replaceAll('ё', 'е');
}

function render(): void {
  if (grid.hidden) return;
  const all = cards();
  const listed = all.filter((card) => plain(card.title).includes(plain(wanted)));
  const scale = Number.parseFloat(getComputedStyle(document.documentElement).fontSize) / 16;
  const { cols, per, ch, compact, scroll } = layout(listed.length, {
    width: grid.clientWidth / scale,
    height: grid.clientHeight / scale,
  });
  const pages = Math.max(1, Math.ceil(listed.length / per));
  page = Math.min(Math.max(page, 0), pages - 1);

  grid.style.gridTemplateColumns = `repeat(${cols}, minmax(0, 17.5rem))`;
  grid.style.gridAutoRows = `${ch / 16}rem`;
  grid.classList.toggle('compact', compact);
  grid.classList.toggle('low', !compact && ch < LOW_PX);
  grid.classList.toggle('scroll', scroll);
  grid.classList.toggle('paged', pages > 1);
  const shown = new Set(listed.slice(page * per, (page + 1) * per));
  for (const card of all) card.hidden = !shown.has(card);

  grid.querySelector('.nobody')?.remove();
  if (!listed.length && wanted.trim()) {
    const text = 'Нет кассира с таким именем. Проверьте написание или очистите поиск.';
    grid.append(make('p', { className: 'nobody' }, text));
  }
  drawPager(listed.length, per, pages);
}

function drawPager(count: number, per: number, pages: number): void {
  if (pages === 1) {
    pager.replaceChildren(count ? countOfCashiers(count) : '');
    return;
  }
  const dots = Array.from({ length: pages }, (_, at) =>
    make('i', { className: at === page ? 'current' : '' }),
  );
  const range = `${page * per + 1}–${Math.min((page + 1) * per, count)} из ${count}`;
  pager.replaceChildren(
    arrow('left', 'Предыдущая страница', -1, page === 0),
    ...(pages <= MOST_DOTS ? [make('span', { className: 'page-dots' }, ...dots)] : []),
    make('span', {}, range),
    arrow('right', 'Следующая страница', 1, page === pages - 1),
  );
}

function arrow(side: 'left' | 'right', ariaLabel: string, step: 1 | -1, disabled: boolean): HTMLElement {
  return make(
    'button',
    { type: 'button', className: 'btn', ariaLabel, disabled, onclick: () => go(step) },
    make('span', { className: `icon icon-chevron-${side}` }),
  );
}

const countOfCashiers = (count: number) => counted(count, 'кассир', 'кассира', 'кассиров');

/** Turns to the neighbouring page, if there is one. */
function go(step: 1 | -1): boolean {
  const before = page;
  page += step;
  render();
  return page !== before;
}

function wire(): void {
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
    if (Math.abs(across) > SWIPE_PX && Math.abs(across) > 1.5 * Math.abs(down)) go(across < 0 ? 1 : -1);
  });

  const steps: Record<string, 1 | -1> = { ArrowRight: 1, PageDown: 1, ArrowLeft: -1, PageUp: -1 };
  document.addEventListener('keydown', (event) => {
    const step = steps[event.key];
    if (!step || event.ctrlKey || event.altKey || event.metaKey) return;
    if (event.target instanceof HTMLInputElement) return;
    if (go(step)) event.preventDefault();
  });
}
