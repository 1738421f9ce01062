/*
 * Puts the content of a page into the frame that all pages share: the head, the menu and the
 * scripts. A page function passes its `main` HTML and, if it has a list, the `partial` that can
 * replace it. A request with the `x-partial` header gets just that part, and the others get the
 * whole document.
 */
import { type Answer, type Call, escapeHtml, htmlAnswer } from '../http.ts';
import { readSettings } from '../settings.ts';
import { GOODS_STATES } from './states.ts';

/**
 * The address of the request is compared with these paths exactly, to mark the current item and to
 * find the title. A page that uses `officePage` therefore needs an entry here.
 */
const MENU_ITEMS = [
  ['/', 'Сегодня'],
  ['/products', 'Товары'],
  ['/sales', 'Продажи'],
  ['/devices', 'Прилавок'],
] as const;

/** The same address returns the whole page or only its list, so the browser must not cache either of them. */
const NO_CACHE = { 'cache-control': 'no-store' };

/**
 * The suffix is inserted as HTML after the label. The submenu leaves it empty, and the notices
 * menu uses it for an empty counter per state.
 */
const stateLinks = (suffixFor = (_state: string) => '') =>
  Object.entries(GOODS_STATES)
    .map(([state, { label }]) => `<a href="/products?state=${state}">${label}${suffixFor(state)}</a>`)
    .join('');

function menuItem(path: string, label: string, current: string): string {
  const link = `<a class="menu-link" href="${path}"${path === current ? ' aria-current="page"' : ''}>${label}</a>`;
  if (path !== '/products') return link;
  return `<div class="has-submenu">${link}<div class="submenu"><a href="${path}">Все товары</a>${stateLinks()}</div></div>`;
}

/**
 * The counters and the shop's name are empty here, and both notices start hidden. This keeps the
 * frame free of queries for them, and the elements are found by their ids and `data-count`.
 */
function pageHeader(current: string): string {
  return `<header class="header-bar">
<button id="burgerMenuBtn" type="button" aria-label="Меню"></button>
<nav class="main-nav">
  <button class="main-nav-close" type="button" aria-label="Закрыть меню"><span class="icon icon-x"></span></button>
  ${MENU_ITEMS.map(([path, label]) => menuItem(path, label, current)).join('')}
</nav>
<div id="navOverlay"></div>
<a id="unfiscalized" class="pill" href="/sales?state=unfiscalized" hidden>Нет в ОФД <span class="count"></span></a>
<div class="dropdown" id="notices" hidden>
  <button type="button" onclick="toggleDropdown('notices-menu', event)">Проверить <span class="count" id="notices-total"></span></button>
  <div class="dropdown-menu" id="notices-menu">${stateLinks((state) => ` <b data-count="${state}"></b>`)}</div>
</div>
<strong id="store-name"></strong>
</header>`;
}

interface PageContent {
  /**
   * This HTML is inserted unchanged, so the page must already have escaped the data in it.
   */
  main: string;
  /** The part of the page that is sent instead of the whole when the request has the header `x-partial`. */
  partial?: string;
  /** The page's own scripts in `browser/`. */
  scripts?: string[];
}

export function officePage(
  { db, path, headers }: Call,
  { main, partial, scripts = [] }: PageContent,
): Answer {
  // This comes first, so a partial answer reads no settings and builds no frame. The comparison
  // with undefined lets an empty string count as a partial, while a page that has none answers
  // with the whole document.
  if (partial !== undefined && headers['x-partial']) return htmlAnswer(partial, 200, NO_CACHE);
  const title = `${MENU_ITEMS.find(([itemPath]) => itemPath === path)?.[1]} · ${escapeHtml(readSettings(db).shop_name)}`;
  // `header.js` comes before `bootstrap-init.js`, which calls its functions.
  const sources = [
    '/static/js/utils.js',
    '/static/js/custom-dialogs.js',
    '/office/header.js',
    '/static/js/bootstrap-init.js',
  ];
  // The shared scripts are classic ones and run in the order of `sources` while the page is
  // parsed. The page's own scripts are modules, which the browser defers, so they start when the
  // shared functions and the whole document exist.
  const page = `<!doctype html>
<html lang="ru" translate="no">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${title}</title>
<link rel="stylesheet" href="/static/css/torvel.css">
${['frame', 'lists', 'windows'].map((name) => `<link rel="stylesheet" href="/office/${name}.css">`).join('\n')}
</head>
<body class="page">
${pageHeader(path)}
<main>${main}</main>
${sources.map((source) => `<script src="${source}"></script>`).join('\n')}
${scripts.map((name) => `<script type="module" src="/office/${name}.js"></script>`).join('\n')}
</body>
</html>
`;
  return htmlAnswer(page, 200, NO_CACHE);
}
