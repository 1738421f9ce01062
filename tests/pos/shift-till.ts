/** Opens the POS page of a practice shop, with real shifts and a fake host. */
import type { Browser } from 'playwright-core';
import { type Client, createClient } from '../../practice-shop/client.ts';
import { createShop, type Shop } from '../../practice-shop/server.ts';
import type { Settings } from '../../practice-shop/settings.ts';
import { launchBrowser } from '../browser.ts';
import { openInOwnTime, watchAnswers } from './answers.ts';
import { Till } from './till.ts';

export interface ShiftTillOptions {
  /** The page runs in the program, with a fake host. Otherwise it runs in an ordinary browser. */
  desktop?: boolean;
  settings?: Partial<Settings>;
  /** Prepares the shop before the page opens. */
  before?: (shop: Shop, cashier: Client) => unknown;
  /** Bridge methods that the test answers itself, instead of the fake host. */
  host?: Record<string, (...args: never[]) => unknown>;
  /** Runs before the page's own scripts. */
  script?: string;
  size?: { width: number; height: number };
}

/**
 * A host with the methods that the shift scripts call. It notes each call in `calls`. `hostAnswers` replaces
 * an answer.
 */
const fakeHostScript = `{
  const shift = { uid: 'U1', server_shift_id: null, owner_cashier_id: 1, owner_name: 'Айгерим', opened_at: null,
    cash_register_id: 1 };
  window.hostAnswers = {
    getConfig: { cash_register_id: 1, cash_register_name: 'Касса 1' },
    getOnlineStatus: { online: true },
    getAllUnsyncedCounts: { sales: 0, refunds: 0, total: 3 },
    getLocalShift: { success: true, shift: null },
    openLocalShift: { success: true, shift },
    getPendingReceiptsOffline: { success: true, receipts: [] },
  };
  const methods = ['navigateTo', 'exitApp', 'logout', 'forceSyncAll', 'clearSyncedSales', 'clearLastOnlineCashier',
    'closeLocalShift', 'deletePendingReceiptOffline', 'printReceipt', ...Object.keys(hostAnswers)];
  const createMethod = (name) => async (...args) => {
    calls.push([name, args]);
    if (hostAnswers[name] === 'fails') throw new Error(name + ' fails');
    return hostAnswers[name] ?? { success: true };
  };
  window.DesktopBridge = watchHost(Object.fromEntries(methods.map((name) => [name, createMethod(name)])));
}`;

/** Notes the text of each notice in `said`, because notices disappear after some seconds. */
const recordNoticesScript = `
  window.calls = [];
  window.spied = [];
  window.said = [];
  new MutationObserver((changes) => {
    for (const node of changes.flatMap((change) => [...change.addedNodes])) {
      if (node.classList?.contains('toast')) said.push(node.textContent.replaceAll('\\u00a0', ' '));
    }
  }).observe(document, { childList: true, subtree: true });`;

export class ShiftTill extends Till {
  shop!: Shop;
  /** Sends requests to the shop in the cashier's session, without the page. */
  cashier!: Client;

  /** The texts of all notices since the page was opened. */
  said(): Promise<string[]> {
    return this.run('said');
  }

  /**
   * Waits until this expression is true in the page. The shop answers in real time, so the expression is
   * checked again and again. Between two checks the page's own time moves on by `step` ms.
   */
  async until(expression: string, step = 10): Promise<void> {
    for (let looks = 0; looks < 500; looks++) {
      // While the browser loads another page, the expression can't be evaluated.
      if (await this.run(expression).catch(() => false)) return;
      await this.pass(step).catch(() => undefined);
      await new Promise((resolve) => setTimeout(resolve, 20));
    }
    throw new Error(`It never came true: ${expression}`);
  }

  /**
   * Acts as a web filter in front of the shop: it answers requests that contain this text with an HTML page
   * of its own.
   */
  filter(path: string, text = ''): Promise<unknown> {
    return this.page.route(`**${path}`, (route) =>
      route.request().postData()?.includes(text)
        ? route.fulfill({ status: 403, contentType: 'text/html', body: '<h1>Forbidden</h1>' })
        : route.continue(),
    );
  }

  /** The shifts that the shop knows, the oldest first. */
  shifts(): Record<string, unknown>[] {
    return this.shop.db.prepare('SELECT * FROM shifts ORDER BY id').all();
  }

  /** How many of these requests the shop has received since the page was opened. */
  sent(path: string, method = 'GET'): number {
    return this.shop.requests.filter((request) => request.path === path && request.method === method).length;
  }
}

export interface ShiftTills {
  open(options?: ShiftTillOptions): Promise<ShiftTill>;
}

export async function startShiftTills(): Promise<
  ShiftTills & {
    /**
     * Throws the page's errors, each only once. The next `open` or `stop` throws the errors that are left.
     */
    throwPageErrors(): void;
    stop(): Promise<void>;
  }
> {
  const browser: Browser = await launchBrowser();
  let last: ShiftTill | undefined;

  async function closeLastTill(): Promise<void> {
    for (const earlier of browser.contexts()) await earlier.close();
    const closed = last;
    last = undefined;
    await closed?.shop.close();
    throwErrorsOf(closed);
  }

  function throwErrorsOf(till?: ShiftTill): void {
    const errors = till?.errors.splice(0) ?? [];
    if (errors.length) throw new Error(`The page failed: ${errors.join('; ')}`);
  }

  return {
    throwPageErrors: () => throwErrorsOf(last),
    async open({ desktop = false, settings, before, host = {}, script, size } = {}) {
      await closeLastTill();
      const shop = await createShop({ settings });
      const cashier = createClient(shop);
      const session = await cashier.signIn();
      await before?.(shop, cashier);
      shop.requests.length = 0;

      const context = await browser.newContext({
        viewport: size ?? { width: 1024, height: 768 },
        timezoneId: 'Asia/Almaty',
      });
      await context.addCookies([{ name: 'torvel_session', value: session, url: shop.url }]);
      const till = Object.assign(new ShiftTill(await context.newPage()), { shop, cashier });
      last = till;
      till.page.on('pageerror', (error) => till.errors.push(error.message));
      await watchAnswers(till.page);
      await till.page.addInitScript(recordNoticesScript);
      if (desktop) await till.page.addInitScript(fakeHostScript);
      for (const [name, answer] of desktop ? Object.entries(host) : []) {
        await till.page.exposeFunction(`host_${name}`, answer);
        await till.page.addInitScript(`DesktopBridge.${name} = (...args) => host_${name}(...args)`);
      }
      if (script) await till.page.addInitScript(script);
      await openInOwnTime(till.page, `${shop.url}/pos`, Date.now(), 2000);
      return till;
    },
    async stop() {
      await closeLastTill();
      await browser.close();
    },
  };
}
