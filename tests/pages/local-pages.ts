import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, vi } from 'vitest';
import type { PushName, PushPayload, RequestHandlers, RequestName } from '../../app/bridge/contract.ts';
import { BINDING, bridgeScript, RECEIVER } from '../../app/bridge/page-script.ts';
import { errorText } from '../../app/records/result.ts';
import { BUILT_IN_PAGES } from '../../app/shell/page-files.ts';
import { launchBrowser } from '../browser.ts';

export interface LocalPage {
  page: Page;
  /** All bridge requests that the page has sent, for example `['navigate-to', 'pos']`. */
  calls: unknown[][];
  push<Name extends PushName>(name: Name, payload: PushPayload<Name>): Promise<void>;
}

/** Waits until `check` passes. On a busy computer the page may need some seconds. */
export function waitUntilPasses(check: () => void): Promise<void> {
  return vi.waitFor(check, { timeout: 15_000 });
}

interface PageOptions {
  /** The bridge comes only after the page has loaded. */
  lateBridge?: boolean;
  width?: number;
  height?: number;
}

/**
 * Opens the built local pages in a headless browser. They get the real script of the bridge, and the
 * test answers their requests with `host`. A request without a handler does not exist for the page, as
 * on a real host.
 */
export function useLocalPages(): (
  name: string,
  host: RequestHandlers,
  options?: PageOptions,
) => Promise<LocalPage> {
  let browser: Browser;

  beforeAll(async () => {
    browser = await launchBrowser();
  });
  afterAll(() => browser?.close());

  return async (name, host, { lateBridge = false, width = 1024, height = 768 } = {}) => {
    const context = await browser.newContext({ viewport: { width, height }, hasTouch: true });
    const page = await context.newPage();
    const calls: unknown[][] = [];
    const callPage = (method: string, ...args: unknown[]) =>
      page.evaluate(`${RECEIVER}.${method}(...${JSON.stringify(args)})`);

    await page.exposeFunction(BINDING, async (message: string) => {
      const { id, name, args } = JSON.parse(message) as { id: number; name: RequestName; args: unknown[] };
      calls.push([name, ...args]);
      try {
        const answer = await (host[name] as (...args: unknown[]) => unknown)(...args);
        await callPage('answer', id, answer);
      } catch (error) {
        await callPage('fail', id, errorText(error));
      }
    });
    const script = bridgeScript(Object.keys(host) as RequestName[]);
    if (!lateBridge) await page.addInitScript(script);
    // The page's clock stands still until the test moves it. So the speed of the computer does not matter.
    await page.clock.install({ time: '2025-12-26T07:00:00Z' });
    await page.clock.pauseAt('2025-12-26T08:00:01Z');
    await page.goto(pathToFileURL(join(BUILT_IN_PAGES, `${name}.html`)).href);
    if (lateBridge) await page.evaluate(script);
    return {
      page,
      calls,
      push: async (name, payload) => {
        await callPage('push', name, payload);
      },
    };
  };
}
