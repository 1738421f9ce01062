/*
 * Runs a real browser window against a small local server and checks which pages the window
 * accepts, which it reports and what a page may do. beforeAll starts the server, writes three
 * local pages and connects the window. From then on calls collects the arguments of bridge calls,
 * events the window's events and requestedUrls what reached the server. The tests share this one
 * window, and some start from the page that an earlier one has left, so their order matters. Many
 * clear the shared lists before the step they want to observe.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { bridgeScript } from '../../app/bridge/page-script.ts';
import { type Browser, startBrowser } from '../../app/shell/browser.ts';
import type { Command, Params } from '../../app/shell/devtools.ts';
import type { ShellWindow, WindowEvents } from '../../app/shell/shell.ts';
import { connectWindow } from '../../app/shell/window.ts';

const folder = mkdtempSync(join(tmpdir(), 'till-window-'));
/**
 * Only this folder is given to the window as its own. other.html lies one level above it and so
 * counts as foreign.
 */
const pages = join(folder, 'pages');
/** A page that calls the bridge with its own name. Without the bridge it does nothing. */
const pageCallingBridge = (name: string) =>
  `<p>${name}</p><a id="out" href="/logout">out</a><a id="other" href="../other.html">other</a>
   <script>isPos = true; window.DesktopBridge?.testPrint({ from: '${name}' })</script>`;

const HTML_HEADERS = { 'content-type': 'text/html' };
/**
 * The page marks itself as working, so only its script can be the reason for a report. All three
 * scripts are sent as HTML, even the one with status 200, as by a proxy that answers everything
 * with its own page.
 */
const pageWithScript = (script: string) => `<script>isPos = true</script><script src="${script}"></script>`;
/** Answers that a proxy or a Wi-Fi sign-in between the till and its server could send. */
const oddAnswers: Record<string, [status: number, headers: Record<string, string>, body?: string]> = {
  '/forbidden': [403, HTML_HEADERS, '<h1>Forbidden</h1>'],
  '/missing': [404, HTML_HEADERS, '<h1>Not found</h1>'],
  '/too-many': [429, HTML_HEADERS, '<h1>Slow down</h1>'],
  '/empty': [204, {}],
  '/download': [200, { 'content-type': 'application/octet-stream' }, 'OK'],
  '/to-hotel': [302, { location: 'http://hotel.localhost/login' }],
  '/to-missing': [302, { location: '/missing' }],
  '/proxy': [200, HTML_HEADERS, 'OK'],
  '/hotel': [200, HTML_HEADERS, '<script>location = "http://hotel.localhost/"</script>'],
  '/slow-hotel': [200, HTML_HEADERS, '<img src="/silent">'],
  '/script-404': [200, HTML_HEADERS, pageWithScript('/pos-404.js')],
  '/script-502': [200, HTML_HEADERS, pageWithScript('/pos-502.js')],
  '/script-ok': [200, HTML_HEADERS, pageWithScript('/pos-ok.js')],
  '/pos-404.js': [404, HTML_HEADERS, '<h1>Not found</h1>'],
  '/pos-502.js': [502, HTML_HEADERS, '<h1>Bad gateway</h1>'],
  '/pos-ok.js': [200, HTML_HEADERS, 'OK'],
};
const requestedUrls: string[] = [];

/**
 * Paths in the table come first, then those that need code. /silent gets no answer at all, and
 * every remaining path gets a page that calls the bridge with its own path.
 */
const server = createServer((request, response) => {
  const [path = '', query] = request.url!.split('?');
  requestedUrls.push(`${request.headers.host?.split(':')[0]}${request.url}`);
  if (oddAnswers[path]) response.writeHead(oddAnswers[path][0], oddAnswers[path][1]).end(oddAnswers[path][2]);
  else if (path === '/moved')
    response.writeHead(308, { location: `${originNamed('www.shop')}/enter?${query}` }).end();
  else if (path === '/enter') response.writeHead(302, { location: '/pos' }).end();
  else if (path === '/to-login') response.writeHead(302, { location: '/login?next=pos' }).end();
  else if (path === '/bad')
    response.writeHead(502, { 'content-type': 'text/html' }).end('<h1>Bad gateway</h1>');
  else if (path === '/half') {
    response.writeHead(200, { 'content-type': 'text/html', 'content-length': 9000 });
    // The connection is cut only after these few bytes are written. The header promised 9000, so
    // the browser can tell that the page is incomplete.
    response.write('<p>half', () => response.destroy());
  } else if (path === '/no-script') {
    response
      .writeHead(200, { 'content-type': 'text/html' })
      .end('<p>no script</p><script src="/pos-cut.js"></script>');
  } else if (path === '/pos-cut.js') response.destroy();
  else if (path !== '/silent') {
    // The frame at /frame gets the same script. If it had a bridge, a call from /frame would show
    // up in calls.
    response
      .writeHead(200, { 'content-type': 'text/html' })
      .end(`${pageCallingBridge(path!)}<iframe src="/frame"></iframe>`);
  }
});

/** On a busy computer a step may need some seconds. */
const waitUntilPasses = (check: () => unknown) => vi.waitFor(check, 10_000);

let browser: Browser;
let window: ShellWindow;
const calls: unknown[] = [];
const events: unknown[][] = [];
const loadFailures = () => events.filter(([name]) => name === 'load-failed');
let origin: string;
/** For the browser, every host name that ends with ".localhost" is this computer. */
const originNamed = (name: string) => origin.replace('127.0.0.1', `${name}.localhost`);

beforeAll(async () => {
  // Port 0 lets the system choose a free port, so the origin is known only after listening has
  // begun.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  mkdirSync(pages);
  writeFileSync(join(pages, 'first.html'), pageCallingBridge('first'));
  writeFileSync(join(pages, 'second.html'), pageCallingBridge('second'));
  writeFileSync(join(folder, 'other.html'), pageCallingBridge('other'));
  browser = startBrowser(join(folder, 'profile'), pathToFileURL(join(pages, 'first.html')).href);
  window = await connectWindow(browser, {
    windowSize: { width: 900, height: 700 },
    pageFolders: [pages],
    bridgeScript: bridgeScript(['test-print', 'get-zoom']),
    isWorkingPageScript: 'self.isPos',
    // get-zoom plays the call that fails. Any other call is recorded by its arguments alone,
    // without its name.
    answer: async (name, args) => {
      if (name === 'get-zoom') throw new Error('Масштаб неизвестен');
      calls.push(...args);
      return { success: true, text: 'Қазақ тілі' };
    },
  });
  const watchedEvents: (keyof WindowEvents)[] = [
    'load-failed',
    'load-finished',
    'full-screen-key',
    'enter-full-screen',
    'leave-full-screen',
    'blur',
    'focus',
  ];
  for (const name of watchedEvents) window.on(name, (...args) => events.push([name, ...args]));
  // Cancels only login and logout addresses. For every other address the window must decide by
  // itself.
  window.on('navigate', (navigation) => {
    events.push(['navigate', new URL(navigation.url).pathname]);
    if (/log(in|out)/.test(navigation.url)) navigation.cancel();
  });
  // Waits for the bridge too, since the first test could otherwise run before the window has set
  // up the page.
  const readyExpression = `location.protocol === 'file:' && document.readyState === 'complete' && 'DesktopBridge' in self`;
  await vi.waitFor(async () => expect(await runInPage(readyExpression)).toBe(true), 10_000);
});

afterAll(() => {
  browser.process.kill();
  server.close();
  // Requests for /silent may still be open, and close alone would wait for them.
  server.closeAllConnections();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});

/** Runs an expression in the page, like one of the page's own scripts. */
async function runInPage<Value>(expression: string): Promise<Value> {
  // awaitPromise lets tests use the result of a bridge call directly, and returnByValue sends the
  // value itself, not a reference to an object in the page.
  const answer = await sendToPage('Runtime.evaluate', {
    expression,
    awaitPromise: true,
    returnByValue: true,
  });
  return answer.result.value;
}

/**
 * A DevTools session of the tests' own, opened at first use and then kept. With flatten, its
 * messages go over the browser's connection, marked with the session id.
 */
let pageSession: string | undefined;
async function sendToPage<Name extends Command>(method: Name, params?: Params<Name>) {
  if (!pageSession) {
    const { targetInfos } = await browser.tools.send('Target.getTargets');
    const { targetId } = targetInfos.find((info) => info.type === 'page')!;
    pageSession = (await browser.tools.send('Target.attachToTarget', { targetId, flatten: true })).sessionId;
  }
  return browser.tools.send(method, params, pageSession);
}

/**
 * Brings the window to a known page. Events are cleared before loading, so that an old
 * load-finished can't end the wait, and again afterwards, so that the test sees only its own
 * events.
 */
async function showFile(name: string): Promise<void> {
  events.length = 0;
  window.load({ file: join(pages, name) });
  await waitUntilPasses(() => expect(events).toContainEqual(['load-finished']));
  await waitForAddress(name);
  events.length = 0;
}

async function waitForAddress(address: string): Promise<void> {
  await waitUntilPasses(() => expect(window.url()).toContain(address));
}

test('the window opens in the requested size, in the middle of the screen', async () => {
  const { bounds } = await sendToPage('Browser.getWindowForTarget');
  expect(bounds).toMatchObject({ width: 900, height: 700 });
  const middle = await runInPage<number>('(screen.availWidth - 900) / 2');
  expect(Math.abs(bounds.left! - middle)).toBeLessThan(10);
});

test('the zoom stays from page to page', async () => {
  const pageZoom = () =>
    runInPage(`getComputedStyle(document.documentElement).getPropertyValue('--zoom').trim()`);
  window.setZoom(1.25);
  await waitUntilPasses(async () => expect(await pageZoom()).toBe('1.25'));
  await showFile('second.html');
  expect([await pageZoom(), window.zoom()]).toEqual(['1.25', 1.25]);
  // The later tests use the same window, so the zoom is put back.
  window.setZoom(1);
});

test('a bridge call returns the answer or the error, also with Kazakh letters', async () => {
  expect(await runInPage('DesktopBridge.testPrint({ from: "test" }).then((answer) => answer.text)')).toBe(
    'Қазақ тілі',
  );
  expect(await runInPage('DesktopBridge.getZoom().catch((error) => error.message)')).toBe(
    'Масштаб неизвестен',
  );
});

test('only the till’s own pages and the server page that the host opened can use the bridge', async () => {
  calls.length = 0;
  events.length = 0;
  window.load({ url: `${origin}/pos` });
  await waitForAddress('/pos');
  await waitUntilPasses(() => expect(calls).toEqual([{ from: '/pos' }]));
  expect(await runInPage('frames[0].DesktopBridge === undefined')).toBe(true);

  // Calls the function behind the bridge directly from the frame, where DesktopBridge is missing.
  // This must leave no trace in calls.
  await runInPage(`frames[0].__torvelCall(JSON.stringify({ id: 1, name: 'test-print', args: ['forged'] }))`);
  await runInPage(`location.href = '${originNamed('stranger')}/pos'`);
  await waitUntilPasses(() => expect(events.filter(([name]) => name === 'navigate')).toHaveLength(1));
  expect(await runInPage('location.origin')).toBe(origin);

  // After the till has turned to another server, it ignores calls from the first server's page.
  window.load({ url: `${originNamed('other')}/forbidden` });
  // The answer 403 fails the load, so /pos from the first server is still shown, and the next two
  // calls come from it.
  await waitUntilPasses(() => expect(loadFailures()).toHaveLength(1));
  await runInPage(`__torvelCall(JSON.stringify({ id: 1, name: 'test-print', args: ['forged'] }))`);
  await runInPage(`__torvelCall('no message at all')`);

  window.load({ file: join(pages, 'second.html') });
  // second.html calls last. If a forged call had been accepted, its 'forged' entry would stand
  // before this one in the list.
  await waitUntilPasses(() => expect(calls).toEqual([{ from: '/pos' }, { from: 'second' }]));
});

test('if a page opens a login, a logout or a foreign file, the window stays on its page', async () => {
  // A file's path begins with the temporary folder, so only the last part of each path is
  // compared.
  const requestedPages = () =>
    events.filter(([name]) => name === 'navigate').map(([, path]) => String(path).split('/').at(-1));
  events.length = 0;
  await runInPage(`document.getElementById('out').click()`);
  await waitUntilPasses(() => expect(requestedPages()).toEqual(['logout']));
  await runInPage(`document.getElementById('other').click()`);
  await waitUntilPasses(() => expect(requestedPages()).toEqual(['logout', 'other.html']));
  window.load({ url: `${origin}/to-login` });
  await waitUntilPasses(() => expect(requestedPages()).toEqual(['logout', 'other.html', 'login']));
  expect(window.url()).toContain('second.html');
});

test('a server page that can’t be opened is reported once, and the current page stays on the screen', async () => {
  // Opens a server and closes it again to get a port where nobody listens, so that the connection
  // is refused.
  const closedServer = createServer().listen(0, '127.0.0.1');
  await new Promise((resolve) => closedServer.once('listening', resolve));
  const closedUrl = `http://127.0.0.1:${(closedServer.address() as AddressInfo).port}/pos`;
  await new Promise((resolve) => closedServer.close(resolve));
  for (const [url, code] of [
    [closedUrl, 'ConnectionRefused'],
    [`${origin}/bad`, 'HTTP 502'],
    [`${origin}/forbidden`, 'HTTP 403'],
    [`${origin}/too-many`, 'HTTP 429'],
    [`${origin}/to-missing`, 'HTTP 404'],
    [`${origin}/empty`, 'HTTP 204'],
    [`${origin}/download`, 'NoPage'],
    [`${origin}/to-hotel`, 'Foreign'],
  ] as const) {
    events.length = 0;
    window.load({ url });
    await waitUntilPasses(() =>
      expect(loadFailures()).toEqual([['load-failed', expect.objectContaining({ url, code })]]),
    );
    expect(window.url()).toContain('second.html');
  }

  events.length = 0;
  // The second load replaces the one that still waits for an answer. The abandoned load must not
  // be reported, so load-finished is the only load event.
  window.load({ url: `${origin}/silent` });
  window.load({ file: join(pages, 'first.html') });
  const loadEvents = () => events.filter(([name]) => String(name).startsWith('load'));
  await waitUntilPasses(() => expect(loadEvents()).toEqual([['load-finished']]));
});

test.each([
  '/half',
  '/no-script',
  '/script-404',
  '/script-502',
  '/script-ok',
  '/proxy',
  '/hotel',
  '/slow-hotel',
])('a broken or foreign page is reported: %s', async (path) => {
  await showFile('first.html');
  window.load({ url: origin + path });
  // /script-ok and /proxy answer with status 200, and /slow-hotel can't finish loading because its
  // image never arrives. They must be reported all the same, and only once.
  await waitUntilPasses(() => expect(loadFailures()).toHaveLength(1));
  expect(loadFailures()[0]![1]).toMatchObject({ url: origin + path });
});

test('under another host name the server’s page has its bridge too, and the browser never sees the session id', async () => {
  const browserUrls: string[] = [];
  await sendToPage('Network.enable');
  // Records what the browser itself asks for. pageSession is already set, because sendToPage opens
  // the session before it sends Network.enable.
  browser.tools.on('Network.requestWillBeSent', pageSession, ({ request }) => browserUrls.push(request.url));
  events.length = 0;
  window.load({ url: `${originNamed('shop')}/moved?session_id=SECRET` });
  await waitForAddress(`${originNamed('www.shop')}/pos`);
  await waitUntilPasses(() => expect(events).toContainEqual(['load-finished']));
  expect(await runInPage('DesktopBridge.testPrint({})')).toMatchObject({ success: true });
  // The server receives the id with /enter, while the browser's own request for /enter has no
  // query. The till must therefore pass the id on outside the browser.
  expect(requestedUrls).toContain('www.shop.localhost/enter?session_id=SECRET');
  expect(browserUrls).toContain(`${originNamed('www.shop')}/enter`);
  expect(browserUrls.join()).not.toContain('SECRET');
  expect(loadFailures()).toEqual([]);
});

test('a crashed page is loaded again', async () => {
  await showFile('first.html');
  // Not awaited, since a crashed page may never answer. A rejection is expected too.
  sendToPage('Page.crash').catch(() => {});
  await waitUntilPasses(() => expect(events).toContainEqual(['load-finished']));
  expect(await runInPage('document.body.textContent')).toContain('first');
});

test('the window keeps no history to go back to', async () => {
  await showFile('first.html');
  await showFile('second.html');
  await waitUntilPasses(async () => {
    const { entries } = await sendToPage('Page.getNavigationHistory');
    // Two files were shown, but the history may hold only the current one.
    expect(entries.map(({ url }) => url)).toEqual([window.url()]);
  });
});

test('the browser gets only keys for writing and editing, even if the page stops the key event', async () => {
  const allowedKeys = [
    'KeyA',
    'Shift+Digit1',
    'Enter',
    'Escape',
    'Shift+Tab',
    'Backspace',
    'Ctrl+KeyV',
    'Ctrl+Shift+ArrowLeft',
    'AltGr+KeyQ',
    'Alt+Numpad4',
  ];
  const blockedKeys = [
    'Ctrl+Shift+Delete',
    'Shift+Escape',
    'Ctrl+Shift+KeyA',
    'Ctrl+Shift+KeyC',
    'Ctrl+KeyJ',
    'Alt+Home',
    'Alt+ArrowLeft',
    'Alt+KeyE',
    'F7',
    'BrowserBack',
    'BrowserRefresh',
    'BrowserHome',
  ];
  // dispatchEvent returns false if a listener has prevented the key, so filter keeps the chords
  // that may pass. 'Ctrl+Shift+KeyA' becomes code 'KeyA' and key 'A' with ctrlKey and shiftKey
  // set. The handler on body stops the event there, so the till's own listener must act before
  // that.
  const passedKeys = await runInPage(`document.body.onkeydown = (event) => event.stopPropagation();
    ${JSON.stringify([...allowedKeys, ...blockedKeys])}.filter((chord) => {
      const held = chord.split('+');
      const code = held.pop();
      return document.body.dispatchEvent(new KeyboardEvent('keydown', {
        code, key: code.replace(/^(Key|Digit|Numpad)/, ''), bubbles: true, cancelable: true,
        ctrlKey: held.includes('Ctrl'), altKey: held.includes('Alt'), shiftKey: held.includes('Shift'),
        modifierAltGraph: held.includes('AltGr'),
      }));
    })`);
  expect(passedKeys).toEqual(allowedKeys);
});

test('a window that is made too small grows again', async () => {
  const { windowId } = await sendToPage('Browser.getWindowForTarget');
  // Only the width of 520 is too small and must become 800. The height of 650 must stay.
  await sendToPage('Browser.setWindowBounds', { windowId, bounds: { width: 520, height: 650 } });
  await waitUntilPasses(async () => {
    const { bounds } = await sendToPage('Browser.getWindowForTarget');
    expect(bounds).toMatchObject({ width: 800, height: 650 });
  });
});

test('the till handles F11 itself, and a minimised full-screen window comes back in full screen', async () => {
  events.length = 0;
  window.setFullScreen(true);
  await waitUntilPasses(() => expect(window.isFullScreen()).toBe(true));
  await runInPage(`dispatchEvent(new KeyboardEvent('keydown', { key: 'F11', cancelable: true }))`);
  await waitUntilPasses(() => expect(events).toContainEqual(['full-screen-key']));
  // A window without the focus would send no blur when it is minimised.
  window.focus();
  await waitUntilPasses(() => expect(window.isFocused()).toBe(true));
  events.length = 0;
  await window.minimize();
  expect(window.isMinimized()).toBe(true);
  await waitUntilPasses(() => expect(events).toContainEqual(['blur']));
  window.restore();
  await waitUntilPasses(() => expect(window.isFullScreen()).toBe(true));
  // focus must be the last event, so the window may not lose it again after coming back.
  await waitUntilPasses(() => expect(events.at(-1)).toEqual(['focus']));
  // The page must have the focus. Otherwise the next scan would be lost.
  await vi.waitFor(async () => expect(await window.pageHasFocus()).toBe(true), 5000);
});
