import type { Browser, Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect } from 'vitest';
import { createShop, type Shop } from '../../practice-shop/server.ts';
import { launchBrowser } from '../browser.ts';

const START_TIME = Date.parse('2026-03-08T09:00:00Z');

/** Gives each test a new shop and a new browser tab. An exception in the page fails the test. */
export function useSite() {
  let browser: Browser;
  let pageErrors: string[];

  const site = {
    shop: undefined as unknown as Shop,
    page: undefined as unknown as Page,
    logged: [] as string[],

    open: (path: string) => site.page.goto(site.shop.url + path),

    /**
     * Opens a page with only this markup and the site's three scripts. Its clock moves only by
     * `advanceClock`.
     */
    async openTestPage(markup = '', path = '/bare'): Promise<void> {
      const scripts = ['utils', 'custom-dialogs', 'bootstrap-init'].map(
        (name) => `<script src="/static/js/${name}.js"></script>`,
      );
      const body = `<!doctype html><meta charset="utf-8"><link rel="stylesheet" href="/static/css/torvel.css">
        <body>${markup}${scripts.join('')}`;
      if (site.page.url() === 'about:blank') {
        await site.page.clock.install({ time: START_TIME - 3600_000 });
        await site.page.clock.pauseAt(START_TIME);
      }
      await site.page.route(
        ({ pathname }) => pathname === path,
        (route) => route.fulfill({ contentType: 'text/html', body }),
      );
      await site.open(path);
    },

    advanceClock: (ms: number) => site.page.clock.runFor(ms),
    run: <Result>(script: string) => site.page.evaluate(script) as Promise<Result>,
    texts: (selector: string) => site.page.locator(selector).allTextContents(),
  };

  beforeAll(async () => {
    browser = await launchBrowser();
  });
  afterAll(() => browser?.close());
  beforeEach(async () => {
    site.shop = await createShop();
    site.page = await browser.newPage({ viewport: { width: 1024, height: 768 } });
    pageErrors = [];
    site.logged = [];
    site.page.on('pageerror', (error) => pageErrors.push(error.message));
    site.page.on('console', (message) => site.logged.push(message.text()));
  });
  afterEach(async () => {
    await site.page.close();
    await site.shop.close();
    expect(pageErrors).toEqual([]);
  });
  return site;
}

/** Like `expect.poll`, but with more time, because the computer may be busy. */
export const expectSoon = <Value>(read: () => Value) => expect.poll(read, { timeout: 15_000 });
