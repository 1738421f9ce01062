/**
 * A POS page in a real browser, with a fake host and a fake server. `spy` replaces functions of the page, so
 * that a test sees which function a key or a scan reaches.
 */

import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Browser, CDPSession, Locator, Page } from 'playwright-core';
import { pushes, requests } from '../../app/bridge/contract.ts';
import { pathOf } from '../../app/bridge/declare.ts';
import { BUILT_IN_PAGES } from '../../app/shell/page-files.ts';
import { launchBrowser } from '../browser.ts';
import { openInOwnTime, waitForAnswers, watchAnswers } from './answers.ts';

export type Edition = 'offline' | 'online' | 'browser';

/** `body` is sent as JSON. "away" means that the server can't be reached. */
export type ServerAnswer = { status?: number; body?: unknown } | 'away';

export interface TillOptions {
  /**
   * The host's answers, by the method's path on the bridge, for example `print.getConfig`. "fails" makes the
   * call throw.
   */
  host?: Record<string, unknown>;
  /** Paths of the methods and events that this host lacks, as an older host does. */
  without?: string[];
  /** The server's answers, by path. All other paths answer 404. */
  server?: Record<string, ServerAnswer | ((body: unknown) => ServerAnswer)>;
  /** Constants that the server writes into the online page. */
  data?: Record<string, unknown>;
  /** What the online page calls after its scripts, for example `initBankAccounts([])`. */
  calls?: string;
  /** Changes the online page's HTML, because the server may write its own. */
  markup?: (html: string) => string;
  /** Runs before the page's own scripts. */
  before?: string;
  size?: { width: number; height: number };
  /** The computer's clock when the page opens. */
  time?: string;
}

const origin = 'http://shop.test';
const defaultHostAnswers = {
  getOnlineStatus: { online: true },
  getAllUnsyncedCounts: { sales: 0, refunds: 0, debt_payments: 0, total: 0 },
  getSelectedCashier: { id: 7, display_name: 'Айгерим Сулейменова', username: 'aigerim' },
  getConfig: { cash_register_id: 3, cash_register_name: 'Касса 1' },
  getAppVersion: '3.1.4',
  getStoreSettings: { ofd_provider: 'none' },
  getCategoryRestrictions: [],
  getZoom: 1,
  searchProductsOffline: { success: true, products: [] },
};

/** Replaces non-breaking spaces by ordinary ones. The till uses them to keep a sum on one line. */
export function replaceNbsp<Texts extends string | string[]>(texts: Texts): Texts;
export function replaceNbsp(texts: string | string[]): string | string[] {
  return typeof texts === 'string' ? texts.replaceAll('\u00a0', ' ') : texts.map(replaceNbsp<string>);
}

export class Till {
  readonly page: Page;
  /** All requests that the page has sent to the server. */
  readonly asked: { method: string; path: string; body: unknown }[] = [];
  readonly errors: string[] = [];
  private browser: CDPSession | undefined;
  constructor(page: Page) {
    this.page = page;
  }

  run<Result = unknown>(script: string): Promise<Result> {
    return this.page.evaluate(script) as Promise<Result>;
  }

  /** Sends an event from the host to the page. */
  push(name: keyof typeof pushes, payload?: unknown): Promise<unknown> {
    return this.run(`for (const hear of heard[${JSON.stringify(name)}]) hear(${JSON.stringify(payload)})`);
  }

  /** Arguments of every call of a bridge method. */
  hostCalls(method: string): Promise<unknown[][]> {
    return this.run(`calls.filter(([name]) => name === '${method}').map(([, args]) => args)`);
  }

  /**
   * Replaces these functions of the page by ones that only note their calls. If a function is called for key
   * events, only Enter is noted. `spied` returns the notes.
   */
  spy(...names: string[]): Promise<unknown> {
    return this.run(`for (const name of ${JSON.stringify(names)}) {
      window[name] = (...args) => {
        if (args[0]?.target && args[0].key !== 'Enter') return;
        spied.push([name, ...args.map((arg) => arg?.target?.value ?? arg)]);
      };
    }`);
  }

  spied(name?: string): Promise<unknown[][]> {
    return this.run(`spied${name ? `.filter(([own]) => own === '${name}')` : ''}`);
  }

  /**
   * Moves the page's time on. Between these calls it stands still, so no test depends on how busy the
   * computer is. Waits for the answers before, because they may start timers, and after, because the test
   * then looks at what they have changed.
   */
  async pass(ms: number): Promise<void> {
    await waitForAnswers(this.page);
    await this.page.clock.runFor(ms);
    await waitForAnswers(this.page);
  }

  press(key: string): Promise<void> {
    return this.page.keyboard.press(key);
  }

  /** Sends real key events. `pause` is the page's time after each key. A person needs 80 ms or more. */
  async type(text: string, pause = 120): Promise<void> {
    for (const character of text) {
      if (character <= '~') await this.page.keyboard.type(character);
      else await this.typeForeign(character);
      await this.pass(pause);
    }
  }

  /** Playwright knows only the keys of the English layout. It inserts other letters without a key event. */
  private async typeForeign(key: string, code?: string): Promise<void> {
    this.browser ??= await this.page.context().newCDPSession(this.page);
    await this.browser.send('Input.dispatchKeyEvent', { type: 'keyDown', key, code, text: key });
    await this.browser.send('Input.dispatchKeyEvent', { type: 'keyUp', key, code });
  }

  /** Presses the digit keys while the keyboard has the Kazakh layout. */
  async typeInKazakh(digits: string, pause = 120): Promise<void> {
    for (const digit of digits) {
      await this.typeForeign('қ"әіңғ,.үұ'[Number(digit)]!, `Digit${digit}`);
      await this.pass(pause);
    }
  }

  async scanInKazakh(digits: string, pause = 5): Promise<void> {
    await this.typeInKazakh(digits, pause);
    await this.press('Enter');
  }

  /** Types a code and Enter as a scanner does. */
  async scan(code: string, pause = 5): Promise<void> {
    await this.type(code, pause);
    await this.press('Enter');
  }

  text(id: string): Promise<string> {
    return this.run(`document.getElementById('${id}').textContent.replace(/\\s+/g, ' ').trim()`);
  }

  async value(id: string): Promise<string> {
    return replaceNbsp(await this.run<string>(`document.getElementById('${id}').value`));
  }

  async toasts(): Promise<string[]> {
    return replaceNbsp(
      await this.run<string[]>(`[...document.querySelectorAll('.toast')].map((toast) => toast.textContent)`),
    );
  }

  isShown(id: string): Promise<boolean> {
    return this.page.locator(`#${id}`).isVisible();
  }

  openWindows(): Promise<string[]> {
    return this.run(`[...document.querySelectorAll('.modal-overlay.show')].map((open) => open.id)`);
  }
}

/** Starts one browser for a test file. Only one page is open at a time. */
export async function startTills(): Promise<{
  open(edition: Edition, options?: TillOptions): Promise<Till>;
  stop(): Promise<void>;
}> {
  const browser: Browser = await launchBrowser();
  return {
    async open(edition, options = {}) {
      for (const earlier of browser.contexts()) await earlier.close();
      return openPage(browser, edition, options);
    },
    stop: () => browser.close(),
  };
}

async function openPage(browser: Browser, edition: Edition, options: TillOptions): Promise<Till> {
  const context = await browser.newContext({ viewport: options.size ?? { width: 1024, height: 768 } });
  const page = await context.newPage();
  const till = new Till(page);
  page.on('pageerror', (error) => till.errors.push(error.message));
  await watchAnswers(page);
  await page.addInitScript('window.calls = []; window.heard = {}; window.spied = [];');
  if (edition !== 'browser') await page.addInitScript(fakeHostScript(options));
  if (options.before) await page.addInitScript(options.before);

  if (edition !== 'offline') await answerPageRequests(till, options);
  const url = edition === 'offline' ? `file://${join(BUILT_IN_PAGES, 'pos_offline.html')}` : `${origin}/pos`;
  await openInOwnTime(page, url, Date.parse(options.time ?? '2026-12-21T14:05:00'), 5000);
  return till;
}

function fakeHostScript({ host = {}, without = [] }: TillOptions): string {
  const methods = Object.entries(requests)
    .map(([name, how]) => pathOf(name, how as { path?: string }, false))
    .filter((path) => !without.includes(path));
  const listeners = Object.entries(pushes)
    .map(([name, how]) => [name, pathOf(name, how as { path?: string }, true)])
    .filter(([, path]) => !without.includes(path!));
  return `{
    const answers = (window.hostAnswers = ${JSON.stringify({ ...defaultHostAnswers, ...host })});
    const bridge = {};
    window.DesktopBridge = watchHost(bridge);
    const put = (path, method) => {
      const [own, group] = path.split('.').reverse();
      (group ? (bridge[group] ??= {}) : bridge)[own] = method;
    };
    for (const path of ${JSON.stringify(methods)}) {
      put(path, async (...args) => {
        calls.push([path, args]);
        if (answers[path] === 'fails') throw new Error(path + ' fails');
        return path in answers ? answers[path] : { success: true };
      });
    }
    for (const [name, path] of ${JSON.stringify(listeners)}) {
      heard[name] = [];
      put(path, (listener) => void heard[name].push(listener));
    }
  }`;
}

async function answerPageRequests(
  till: Till,
  { server = {}, data = {}, calls = '', markup = (html) => html }: TillOptions,
): Promise<void> {
  const constants = {
    storeSettings: {},
    currentUser: { id: 7, username: 'aigerim', full_name: 'Айгерим', display_name: 'Айгерим' },
    POS_STATIC_VERSION: 'v1',
    ...data,
  };
  const script = Object.entries(constants).map(
    ([name, value]) => `const ${name} = ${JSON.stringify(value)};`,
  );
  const document = (await readFile(join(BUILT_IN_PAGES, 'pos_online.html'), 'utf8'))
    .replace('<!-- page-data -->', () => `<script>${script.join('\n')}</script>`)
    .replace('</body>', () => `<script>${calls}</script></body>`);
  await till.page.route(`${origin}/**`, async (route) => {
    const request = route.request();
    const path = new URL(request.url()).pathname;
    if (path === '/pos') return route.fulfill({ contentType: 'text/html', body: markup(document) });
    if (path.startsWith('/static/')) return route.fulfill({ path: join(BUILT_IN_PAGES, path) });
    const text = request.postData();
    const body = text?.startsWith('{') ? JSON.parse(text) : text;
    till.asked.push({ method: request.method(), path, body });
    const rule = server[path] ?? { status: 404, body: {} };
    const answer = typeof rule === 'function' ? rule(body) : rule;
    if (answer === 'away') return route.abort();
    return route.fulfill({ status: answer.status ?? 200, json: answer.body ?? {} });
  });
}

/**
 * Touches a target that has just appeared under the finger, as the second half of a double touch. The first
 * half was on `firstTarget`.
 */
export async function finishDoubleTouch(target: Locator, firstTarget = 'html'): Promise<void> {
  const { x, y, width, height } = (await target.boundingBox())!;
  const { mouse } = target.page();
  // The first half is only a `mousedown`, without a click.
  const place = { clientX: x + width / 2, clientY: y + height / 2 };
  await target.page().dispatchEvent(firstTarget, 'mousedown', place);
  await mouse.move(place.clientX, place.clientY);
  await mouse.down({ clickCount: 2 });
  await mouse.up({ clickCount: 2 });
}
