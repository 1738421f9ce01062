import { EventEmitter } from 'node:events';
import { pause } from '../pause.ts';
import { watchBrokenPages } from './broken-page.ts';
import type { Browser } from './browser.ts';
import type { Command, Params, TryCommand } from './devtools.ts';
import { watchNavigation } from './navigation.ts';
import { fileAddress } from './page-addresses.ts';
import { connectPage } from './page-link.ts';
import type { PageEvent } from './page-watch.ts';
import { isSameServer } from './same-server.ts';
import type { ShellWindow, WindowEvents, WindowOptions } from './shell.ts';
import { watchWindowState } from './window-state.ts';

const REPAINT_SCRIPT = `{ const { style } = document.documentElement; style.opacity = '0.999';
  requestAnimationFrame(() => requestAnimationFrame(() => style.removeProperty('opacity'))); }`;

/** Connects to the window that the browser has opened. */
export async function connectWindow(browser: Browser, options: WindowOptions): Promise<ShellWindow> {
  const { tools } = browser;
  const events = new EventEmitter<WindowEvents>();
  const emit = <Name extends keyof WindowEvents>(name: Name, ...args: WindowEvents[Name]) =>
    void events.emit(name, ...(args as never));

  const targetId = await waitForPageTarget(browser);
  const { sessionId } = await tools.send('Target.attachToTarget', {
    targetId,
    flatten: true,
  });
  const callPage = <Name extends Command>(method: Name, params?: Params<Name>) =>
    tools.send(method, params, sessionId);
  const tryCommand: TryCommand = (method, params) => callPage(method, params).catch(() => {});
  const bringToFront = () => void tryCommand('Page.bringToFront');
  const { frameTree } = await callPage('Page.getFrameTree');
  const mainFrame = frameTree.frame.id;

  let address = frameTree.frame.url;
  let focused = false;
  let destroyed = false;
  /** The server whose page the host opened last. */
  let server: string | null = null;

  const isServer = (url: string) => isSameServer(url, server);
  const folders = options.pageFolders.map((folder) => `${fileAddress(folder)}/`);
  const mayOpen = (url: string) => isServer(url) || folders.some((folder) => url.startsWith(folder));

  const state = watchWindowState({ tools, targetId, emit, bringToFront });
  const link = connectPage({ tools, sessionId, mainFrame, isServer, handlePageEvent, ...options });
  const navigation = watchNavigation({ mainFrame, mayOpen, tryCommand, emit });
  const brokenPages = watchBrokenPages({
    tools,
    sessionId,
    mainFrame,
    isAlive: async () => (await link.runInPage(options.isWorkingPageScript)) === true,
    reportFailedLoad: (load) => emit('load-failed', load),
  });

  function handlePageEvent(event: PageEvent): void {
    if (event === 'full-screen-key') emit('full-screen-key');
    else if (event === 'size') state.resized();
    else if (focused !== (event === 'focus')) {
      focused = event === 'focus';
      emit(event);
      void state.refreshState();
    }
  }

  /**
   * Nobody may go back in the browser's history. From the list of cashiers, the page before is the POS page
   * of the cashier who has just left. From the POS page, it is the PIN page. The browser refuses to clear the
   * history while another page is loading, so this is called when a page appears and when it is complete.
   */
  function clearHistory(): void {
    void tryCommand('Page.resetNavigationHistory');
  }

  function reportClosed(): void {
    if (destroyed) return;
    destroyed = true;
    emit('closed');
  }

  tools.on('Fetch.requestPaused', sessionId, navigation.handlePausedRequest);
  tools.on('Page.frameNavigated', sessionId, ({ frame }) => {
    if (frame.id !== mainFrame) return;
    address = frame.url;
    clearHistory();
  });
  tools.on('Page.loadEventFired', sessionId, () => {
    clearHistory();
    emit('load-finished');
  });
  tools.on('Inspector.targetCrashed', sessionId, () => void tryCommand('Page.reload'));
  tools.on('Inspector.detached', sessionId, reportClosed);
  browser.process.on('exit', reportClosed);

  await Promise.all([
    link.start(),
    brokenPages.start(),
    callPage('Inspector.enable'),
    callPage('Fetch.enable', {
      patterns: (['Request', 'Response'] as const).map((requestStage) => ({
        resourceType: 'Document',
        requestStage,
      })),
    }),
  ]);
  // The first page may still be loading. Then it reports its focus and its size later.
  focused = (await link.runInPage('document.hasFocus()').catch(() => false)) === true;
  await state.refreshState();
  if (options.windowSize) await centreWindow(options.windowSize).catch(() => {});

  async function centreWindow(size: { width: number; height: number }): Promise<void> {
    const screen = '({ width: screen.availWidth, height: screen.availHeight })';
    const { width, height } = (await link.runInPage<typeof size>(screen)) ?? size;
    // With the practice shop, a second window stands at the right edge of the screen. `TORVEL_BESIDE` is its
    // width. On a small screen the main window covers it, except for a strip that can still be touched.
    const beside = Number(process.env.TORVEL_BESIDE) || 0;
    const free = beside ? Math.max(width - beside, Math.min(size.width, width - 48)) : width;
    await state.centre(free < width ? { ...size, width: Math.min(size.width, free) } : size, {
      width: free,
      height,
    });
  }

  function load(target: { file: string } | { url: string }): void {
    const url = URL.parse('file' in target ? fileAddress(target.file) : target.url);
    if (!url) return;
    if (url.protocol !== 'file:') server = url.origin;
    void tryCommand('Page.navigate', { url: navigation.beginLoad(url.href) });
  }

  return {
    on: (name, listener) => void events.on(name, listener as never),
    load,
    url: () => address,
    isDestroyed: () => destroyed,
    show: bringToFront,
    focus: bringToFront,
    blur: () => {
      for (const enabled of [true, false]) void tryCommand('Emulation.setFocusEmulationEnabled', { enabled });
    },
    restore: () => void state.setState('normal').catch(() => {}),
    minimize: state.minimize,
    isFocused: () => focused,
    isMinimized: () => state.isInState('minimized'),
    isFullScreen: () => state.isInState('fullscreen'),
    setFullScreen: (full) => void state.setState(full ? 'fullscreen' : 'normal').catch(() => {}),
    focusPage: bringToFront,
    pageHasFocus: async () =>
      (await link.runInPage<boolean>('document.hasFocus()').catch(() => null)) ?? null,
    repaint: () => void link.runInPage(REPAINT_SCRIPT).catch(() => {}),
    zoom: link.zoom,
    setZoom: link.setZoom,
    push: link.push,
  };
}

/** The browser opens its window a moment after it has started. */
async function waitForPageTarget({ tools, process }: Browser): Promise<string> {
  while (process.exitCode === null) {
    const { targetInfos } = await tools.send('Target.getTargets');
    const page = targetInfos.find((target) => target.type === 'page');
    if (page) return page.targetId;
    await pause(20);
  }
  throw new Error('The browser ended before it had opened its window');
}
