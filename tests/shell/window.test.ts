import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { bridgeScript } from '../../app/bridge/page-script.ts';
import { type Browser, startBrowser } from '../../app/shell/browser.ts';
import type { ShellWindow, WindowEvents } from '../../app/shell/shell.ts';
import { bindWindow } from '../../app/shell/window.ts';

const folder = mkdtempSync(join(tmpdir(), 'till-window-'));
const pages = join(folder, 'pages');
/** Tells the host which page asks; a page without the bridge stays silent. */
const asking = (name: string) =>
  `<p>${name}</p><a id="out" href="/logout">out</a><a id="other" href="../other.html">other</a>
   <script>window.DesktopBridge?.testPrint({ from: '${name}' })</script>`;

const server = createServer((request, response) => {
  const path = request.url?.split('?')[0];
  if (path === '/to-login') response.writeHead(302, { location: '/login?next=pos' }).end();
  else if (path === '/bad')
    response.writeHead(502, { 'content-type': 'text/html' }).end('<h1>Bad gateway</h1>');
  else if (path === '/half') {
    response.writeHead(200, { 'content-type': 'text/html', 'content-length': 9000 });
    response.write('<p>half', () => response.destroy());
  } else if (path === '/no-script') {
    response
      .writeHead(200, { 'content-type': 'text/html' })
      .end('<p>no script</p><script src="/cut.js"></script>');
  } else if (path === '/cut.js') response.destroy();
  else if (path !== '/silent') {
    response
      .writeHead(200, { 'content-type': 'text/html' })
      .end(`${asking(path!)}<iframe src="/frame"></iframe>`);
  }
});

/** A busy machine may take its time. */
const waitFor = (check: () => void) => vi.waitFor(check, 10_000);

let browser: Browser;
let window: ShellWindow;
const calls: unknown[] = [];
const events: unknown[][] = [];
let origin: string;

beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  mkdirSync(pages);
  writeFileSync(join(pages, 'first.html'), asking('first'));
  writeFileSync(join(pages, 'second.html'), asking('second'));
  writeFileSync(join(folder, 'other.html'), asking('other'));
  browser = startBrowser(join(folder, 'profile'), pathToFileURL(join(pages, 'first.html')).href);
  window = await bindWindow(browser, {
    windowed: { width: 900, height: 700 },
    pageFolders: [pages],
    bridgeScript: bridgeScript(['test-print', 'get-zoom']),
    answer: async (name, args) => {
      if (name === 'get-zoom') throw new Error('Масштаб неизвестен');
      calls.push(...args);
      return { success: true, text: 'Қазақ тілі' };
    },
  });
  const watched: (keyof WindowEvents)[] = [
    'load-failed',
    'load-finished',
    'full-screen-key',
    'enter-full-screen',
  ];
  for (const name of watched) window.on(name, (...args) => events.push([name, ...args]));
  window.on('navigate', (navigation) => {
    events.push(['navigate', new URL(navigation.url).pathname]);
    if (/log(in|out)/.test(navigation.url)) navigation.cancel();
  });
  const isReady = `location.protocol === 'file:' && document.readyState === 'complete' && 'DesktopBridge' in self`;
  await vi.waitFor(async () => expect(await inPage(isReady)).toBe(true), 10_000);
});

afterAll(() => {
  browser.process.kill();
  server.close();
  server.closeAllConnections();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});

/** Runs in the page like a script of its own. */
async function inPage<Value>(expression: string): Promise<Value> {
  const { targetInfos } = await browser.tools.send('Target.getTargets');
  const target = targetInfos.find((info) => info.type === 'page')!;
  const { sessionId } = await browser.tools.send('Target.attachToTarget', {
    targetId: target.targetId,
    flatten: true,
  });
  const answer = await browser.tools.send(
    'Runtime.evaluate',
    { expression, awaitPromise: true, returnByValue: true },
    sessionId,
  );
  return answer.result.value;
}

async function shows(address: string): Promise<void> {
  await waitFor(() => expect(window.url()).toContain(address));
}

test('a bridge call brings the answer or the failure, in any letters', async () => {
  expect(await inPage('DesktopBridge.testPrint({ from: "test" }).then((answer) => answer.text)')).toBe(
    'Қазақ тілі',
  );
  expect(await inPage('DesktopBridge.getZoom().catch((error) => error.message)')).toBe('Масштаб неизвестен');
});

test('only our pages and the server page that the host opened find the bridge', async () => {
  calls.length = 0;
  window.load({ url: `${origin}/pos` });
  await shows('/pos');
  await waitFor(() => expect(calls).toEqual([{ from: '/pos' }]));
  expect(await inPage('frames[0].DesktopBridge === undefined')).toBe(true);

  // The same server under another name is another sender.
  await inPage(`location.href = '${origin.replace('127.0.0.1', 'localhost')}/stranger'`);
  await shows('/stranger');
  expect(await inPage('typeof DesktopBridge')).toBe('undefined');
  await inPage(`__torvelCall(JSON.stringify({ id: 1, name: 'test-print', args: ['forged'] }))`);
  await inPage(`__torvelCall('no message at all')`);

  window.load({ file: join(pages, 'second.html') });
  await waitFor(() => expect(calls).toEqual([{ from: '/pos' }, { from: 'second' }]));
});

test('a page leaves for a login, a logout or a foreign file: nothing happens to the window', async () => {
  const wanted = () =>
    events.filter(([name]) => name === 'navigate').map(([, path]) => String(path).split('/').at(-1));
  events.length = 0;
  await inPage(`document.getElementById('out').click()`);
  await waitFor(() => expect(wanted()).toEqual(['logout']));
  await inPage(`document.getElementById('other').click()`);
  await waitFor(() => expect(wanted()).toEqual(['logout', 'other.html']));
  window.load({ url: `${origin}/to-login` });
  await waitFor(() => expect(wanted()).toEqual(['logout', 'other.html', 'login']));
  expect(window.url()).toContain('second.html');
});

test('a server page that fails is told once, and the present page stays on the screen', async () => {
  const dead = createServer().listen(0, '127.0.0.1');
  await new Promise((resolve) => dead.once('listening', resolve));
  const gone = `http://127.0.0.1:${(dead.address() as AddressInfo).port}/pos`;
  await new Promise((resolve) => dead.close(resolve));
  for (const [url, code] of [
    [gone, 'ConnectionRefused'],
    [`${origin}/bad`, 'HTTP 502'],
  ] as const) {
    events.length = 0;
    window.load({ url });
    await waitFor(() => expect(events).toEqual([['load-failed', expect.objectContaining({ url, code })]]));
    expect(window.url()).toContain('second.html');
  }

  events.length = 0;
  window.load({ url: `${origin}/silent` });
  window.load({ file: join(pages, 'first.html') });
  const loads = () => events.filter(([name]) => String(name).startsWith('load'));
  await waitFor(() => expect(loads()).toEqual([['load-finished']]));
});

test.each(['/half', '/no-script'])('a line that breaks while a page comes in is told: %s', async (path) => {
  events.length = 0;
  window.load({ url: origin + path });
  const failures = () => events.filter(([name]) => name === 'load-failed');
  await waitFor(() => expect(failures()).toHaveLength(1));
  expect(failures()[0]![1]).toMatchObject({ url: origin + path });
});

test('F11 belongs to the till, and a minimised full-screen window comes back in full screen', async () => {
  events.length = 0;
  window.setFullScreen(true);
  await waitFor(() => expect(window.isFullScreen()).toBe(true));
  await inPage(`dispatchEvent(new KeyboardEvent('keydown', { key: 'F11', cancelable: true }))`);
  await waitFor(() => expect(events).toContainEqual(['full-screen-key']));
  await window.minimize();
  expect(window.isMinimized()).toBe(true);
  window.restore();
  await waitFor(() => expect(window.isFullScreen()).toBe(true));
  // Otherwise the next scan would be lost.
  await vi.waitFor(async () => expect(await window.pageHasFocus()).toBe(true), 5000);
});
