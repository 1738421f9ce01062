/*
 * Serves the till's sign-in and selling pages, their static files, and signing in and out. A page
 * starts as a built HTML template, into which renderPage writes the data as script constants. The
 * selling page then goes through completePage, which fills in the receipt number and adds the
 * start-up calls. Signing in sets the session cookie that the selling page needs; without a valid
 * session it redirects to the sign-in page.
 */
import { readFileSync } from 'node:fs';
import { extname, join, resolve, sep } from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { pageConstants, signInConstants } from '../contract.ts';
import { findSession, sessionCookie } from '../guards.ts';
import {
  Answer,
  type Call,
  htmlAnswer,
  jsonAnswer,
  type Routes,
  readCookie,
  redirectAnswer,
} from '../http.ts';
import { parseFields, pickFields } from '../keep-contract.ts';
import { pageVersions, releaseMark } from '../page-versions.ts';
import { nextReceiptNumber } from '../sales.ts';
import { readSettings, type Settings } from '../settings.ts';
import { listTerminals } from '../terminals.ts';
import { saleBans } from './catalogue.ts';
import { sessionCookieHeader, signIn } from './sign-in.ts';

/** A value as JSON that is safe inside a script of the page. */
const toScript = (value: unknown) => JSON.stringify(value).replaceAll('<', '\\u003c');

/** Puts the data into the built page. The page must not be cached, because it belongs to one cashier. */
function renderPage(pages: string, name: string, data: Record<string, unknown>, mark = ''): Answer {
  const constants = Object.entries(data).map(
    ([constant, value]) => `const ${constant} = ${toScript(value)};`,
  );
  let template: string;
  try {
    template = readFileSync(join(pages, `${name}.html`), 'utf8');
  } catch {
    // A failed read of the template is answered with 503 and a hint to build the pages, instead of
    // an unhandled error.
    return htmlAnswer('Страницы кассы ещё не собраны: npm run build', 503);
  }
  const script = `<script>\n${constants.join('\n')}\n</script>`;
  // The replacement is a function because `replace` gives `$&` and similar sequences in a
  // replacement string a special meaning. A shop name containing them would otherwise corrupt the
  // script.
  return htmlAnswer(
    template.replace('<!-- page-data -->', () => script + mark),
    200,
    { 'cache-control': 'no-store' },
  );
}

function posPage(call: Call): object {
  const { db, pages } = call;
  const session = findSession(call, readCookie(call.headers, sessionCookie));
  if (!session) return redirectAnswer('/login');
  const settings = readSettings(db);
  const { id, username, name } = db
    .prepare('SELECT id, username, name FROM people WHERE id = ?')
    .get(session.cashier_id)!;
  // A session may have no register. The lookup then finds no row, because nothing equals NULL in
  // SQL, and the page gets id 0 and an empty name.
  const register = db.prepare('SELECT name FROM registers WHERE id = ?').get(session.register_id);
  const versions = pageVersions(pages, settings);
  const data = {
    storeSettings: settings,
    currentUser: { id, username, full_name: name, display_name: name, register_id: session.register_id ?? 0 },
    POS_RESTRICTIONS: saleBans(db),
    POS_REGISTER_ID: session.register_id ?? 0,
    POS_REGISTER_NAME: register?.name ?? '',
    POS_STORE_ID: settings.store_id,
    POS_STORE_NAME: settings.shop_name,
    POS_STATIC_VERSION: versions.version,
    POS_SETTINGS_VERSION: versions.settings_version,
    POS_MIN_CASHIER_VERSION: settings.min_cashier_version,
  };
  // The data is narrowed to the fields of pageConstants, so a constant added above has to be
  // declared in that contract too.
  const promised = pickFields(data, parseFields(pageConstants)) as typeof data;
  const page = renderPage(pages, 'pos_online', promised, releaseMark(settings.page_release));
  // Status and headers are carried over, so a 503 for a missing template stays a 503 and no-store
  // still applies.
  return new Answer(page.status, completePage(String(page.body), db, settings), page.headers);
}

/**
 * Adds what a server's own page does by itself: it fills in values and calls functions of the till's scripts.
 */
function completePage(html: string, db: DatabaseSync, settings: Settings): string {
  const accounts = db.prepare('SELECT id, name FROM bank_accounts ORDER BY id').all();
  // Each row is a function name followed by its arguments. For example, ['applyXReportAllowed',
  // true] becomes `applyXReportAllowed(true);`. The functions must exist in the till's scripts
  // under these exact names.
  const calls = [
    ['initBankAccounts', accounts, settings.split_bank_accounts],
    ['initTerminals', listTerminals(db)],
    ['applyXReportAllowed', settings.pos_allow_x_report],
  ].map(([name, ...values]) => `${name}(${values.map(toScript).join(', ')});`);
  // Added as plain code, since the page has to evaluate the condition itself in the browser.
  calls.push(`document.getElementById('cashOpsBtn').hidden = !_isCashOpsAllowed();`);
  // `$1` puts back the tag without its ` hidden` attribute, which shows the tile. `$&` puts back
  // the whole match, which leaves it hidden.
  const supplyTile = settings.pos_allow_cashier_supply_requests ? '$1' : '$&';
  // The calls go in just before the closing body tag, so the elements above already exist when
  // they run. Data written earlier can't contain that tag, because toScript escapes every `<`.
  return html
    .replace('<b id="receiptNumber">—', () => `<b id="receiptNumber">${nextReceiptNumber(db)}`)
    .replace(/(id="supplyRequestBtn"[^>]*?) hidden/, supplyTile)
    .replace('</body>', () => `<script>${calls.join('\n')}</script></body>`);
}

function loginPage({ db, pages }: Call): object {
  const cashiers = db
    .prepare("SELECT id, name, pin_hash, locked FROM people WHERE role = 'cashier' ORDER BY id")
    .all();
  // Locked cashiers are listed too, with a flag. The PIN hash is reduced to a yes or no, so the
  // hash itself doesn't reach the page.
  const data = {
    CASHIERS: cashiers.map((row) => ({
      id: row.id,
      display_name: row.name,
      has_pin: Boolean(row.pin_hash),
      is_locked: Boolean(row.locked),
    })),
    REGISTERS: db.prepare('SELECT id, name FROM registers ORDER BY id').all(),
  };
  return renderPage(pages, 'browser_login', pickFields(data, parseFields(signInConstants)) as typeof data);
}

function endSession(db: DatabaseSync, id: string | null): void {
  // The condition on `ended_at` keeps the first end time when someone signs out twice. A null id
  // matches no row, so signing out without a cookie changes nothing and still succeeds.
  db.prepare('UPDATE sessions SET ended_at = ? WHERE id = ? AND ended_at IS NULL').run(
    new Date().toISOString(),
    id,
  );
}

const endSessionThen = (answer: () => object) => (call: Call) => {
  endSession(call.db, readCookie(call.headers, sessionCookie));
  return answer();
};

/**
 * Also the list of what may be served: a file with any other extension gets a 404.
 */
const contentTypes: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.txt': 'text/plain; charset=utf-8',
};

function serveStaticFile({ pages, path }: Call): object {
  const folder = join(pages, 'static');
  // `resolve` collapses `..` parts before the prefix check. The separator in that check keeps out
  // a sibling folder such as `static-old`. `pages` must be an absolute path, because `join` leaves
  // a relative one relative and the prefix would then never match.
  const file = resolve(pages, `.${decodeURIComponent(path)}`);
  const type = contentTypes[extname(file)];
  const notFoundAnswer = () => jsonAnswer({ success: false, error: 'Не найдено' }, 404);
  if (!type || !file.startsWith(folder + sep)) return notFoundAnswer();
  try {
    return new Answer(200, readFileSync(file), { 'content-type': type, 'cache-control': 'no-cache' });
  } catch {
    return notFoundAnswer();
  }
}

export const pageRoutes: Routes = {
  'GET /pos': posPage,
  'GET /login': loginPage,
  'GET /logout': endSessionThen(() => redirectAnswer('/login')),
  'POST /pos/cashier-login': (call: Call) =>
    jsonAnswer({ success: true }, 200, sessionCookieHeader(signIn(call, { pinNeeded: false }))),
  'POST /pos/cashier-logout': endSessionThen(() => ({ success: true, redirect: '/login' })),
  'POST /api/session/logout': endSessionThen(() => ({ success: true })),
  'GET /static/*': serveStaticFile,
  'GET /favicon.ico': () => new Answer(204, '', {}),
};
