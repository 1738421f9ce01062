/*
 * Draws HTML on hidden pages of real browsers and checks the resulting picture. The till's browser
 * is started once for both tests, while the second one starts only when a page opener asks for it.
 * Commands to the first browser go through a recorder, which shows whether it was used for drawing
 * and which session belongs to the hidden page.
 */
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { TAPE_DPI } from '../../app/printing/picture.ts';
import { type Browser, startBrowser } from '../../app/shell/browser.ts';
import type { DevTools } from '../../app/shell/devtools.ts';
import { createHiddenPageOpener, startHeadlessBrowser } from '../../app/shell/printing/hidden-page-opener.ts';
import { isBlack } from '../paper.ts';

const folder = mkdtempSync(join(tmpdir(), 'till-hidden-'));
/**
 * Black is set for print only, so a page drawn with screen styles would stay white.
 */
const html = '<style>@media print { body { margin: 0; height: 10mm; background: #000 } }</style>';
let browser: Browser;
let secondBrowser: Browser | undefined;

function startSecondBrowser(): Browser {
  // Kept so that `afterAll` can close this browser too.
  secondBrowser = startHeadlessBrowser(join(folder, 'second'));
  return secondBrowser;
}

beforeAll(() => {
  browser = startBrowser(join(folder, 'own'), 'about:blank');
});
afterAll(async () => {
  for (const { process, tools } of secondBrowser ? [browser, secondBrowser] : [browser]) {
    // The browser may vanish before it answers, so a failed answer is ignored and the exit of the
    // process counts. The folder can go only after that, and the retries help if files are still
    // held for a moment.
    tools.send('Browser.close').catch(() => {});
    await once(process, 'exit');
  }
  rmSync(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 200 });
});

/**
 * Wraps the connection to the till's browser. `toolCalls` has the called methods and the latest session id.
 */
function recordToolCalls() {
  const toolCalls = { methods: [] as string[], sessionId: '' };
  const tools: DevTools = {
    ...browser.tools,
    send(method, params, sessionId) {
      toolCalls.methods.push(method);
      // Calls without a session keep the last known id.
      toolCalls.sessionId = sessionId ?? toolCalls.sessionId;
      return browser.tools.send(method, params, sessionId);
    },
  };
  return { tools, toolCalls };
}

test('if the till’s browser is too old for hidden pages, a second browser draws the paper', async () => {
  const { tools, toolCalls } = recordToolCalls();
  // No version reaches infinity, so the first browser is asked for its version and then left
  // alone.
  const page = await createHiddenPageOpener(() => tools, startSecondBrowser, Number.POSITIVE_INFINITY)();
  const { picture } = await page.draw(html, 58, TAPE_DPI);
  page.close();
  expect(toolCalls.methods).toEqual(['Browser.getVersion']);
  // At 8 dots per millimetre, 58 mm are 464 dots.
  expect([picture.width, Math.round(picture.height / 8), isBlack(picture, 1, 1)]).toEqual([464, 10, true]);
});

test('if the hidden page crashes, printing fails immediately instead of waiting', async () => {
  const { tools, toolCalls } = recordToolCalls();
  const page = await createHiddenPageOpener(() => tools, startSecondBrowser)();
  await page.draw(html, 58, TAPE_DPI);
  // Needs the session id recorded during the first drawing. The answer is not awaited, as a
  // crashed page may give none.
  browser.tools.send('Page.crash', undefined, toolCalls.sessionId).catch(() => {});
  await expect(page.draw(html, 58, TAPE_DPI)).rejects.toThrow();
  // The second attempt meets a page that has already crashed.
  await expect(page.draw(html, 58, TAPE_DPI)).rejects.toThrow();
  page.close();
});
