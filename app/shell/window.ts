import { EventEmitter } from 'node:events';
import { pause } from '../pause.ts';
import { fileAddress } from './addresses.ts';
import { watchBrokenPages } from './broken-page.ts';
import type { Browser } from './browser.ts';
import type { Command, Order, Params } from './devtools.ts';
import { watchNavigation } from './navigation.ts';
import { linkPage } from './page-link.ts';
import type { PageNews } from './page-watch.ts';
import { isSameServer } from './same-server.ts';
import type { ShellWindow, WindowEvents, WindowOptions } from './shell.ts';
import { watchWindowState } from './window-state.ts';

const REPAINT = `{ const { style } = document.documentElement; style.opacity = '0.999';
  requestAnimationFrame(() => requestAnimationFrame(() => style.removeProperty('opacity'))); }`;

/** Binds the one window that the browser has opened. */
export async function bindWindow(browser: Browser, options: WindowOptions): Promise<ShellWindow> {
  const { tools } = browser;
  const events = new EventEmitter<WindowEvents>();
  const emit = <Name extends keyof WindowEvents>(name: Name, ...args: WindowEvents[Name]) =>
    void events.emit(name, ...(args as never));

  const targetId = await pageTarget(browser);
  const { sessionId } = await tools.send('Target.attachToTarget', {
    targetId,
    flatten: true,
  });
  const page = <Name extends Command>(method: Name, params?: Params<Name>) =>
    tools.send(method, params, sessionId);
  const order: Order = (method, params) => page(method, params).catch(() => {});
  const bringToFront = () => void order('Page.bringToFront');
  const { frameTree } = await page('Page.getFrameTree');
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
  const link = linkPage({ tools, sessionId, mainFrame, isServer, hearNews, ...options });
  const navigation = watchNavigation({ mainFrame, mayOpen, order, emit });
  const brokenPages = watchBrokenPages({
    tools,
    sessionId,
    mainFrame,
    isAlive: async () => (await link.run(options.signOfLife)) === true,
    loadFailed: (load) => emit('load-failed', load),
  });

  function hearNews(news: PageNews): void {
    if (news === 'full-screen-key') emit('full-screen-key');
    else if (news === 'size') state.resized();
    else if (focused !== (news === 'focus')) {
      focused = news === 'focus';
      emit(news);
      void state.read();
    }
  }

  /**
   * Behind the cashiers' page lies the POS page of whoever has just left, and behind a receipt the PIN page. The
   * browser refuses while another page is on its way, so it is asked when a page comes and when it is whole.
   */
  function forgetWayBack(): void {
    void order('Page.resetNavigationHistory');
  }

  function close(): void {
    if (destroyed) return;
    destroyed = true;
    emit('closed');
  }

  tools.on('Fetch.requestPaused', sessionId, navigation.paused);
  tools.on('Page.frameNavigated', sessionId, ({ frame }) => {
    if (frame.id !== mainFrame) return;
    address = frame.url;
    forgetWayBack();
  });
  tools.on('Page.loadEventFired', sessionId, () => {
    forgetWayBack();
    emit('load-finished');
  });
  tools.on('Inspector.targetCrashed', sessionId, () => void order('Page.reload'));
  tools.on('Inspector.detached', sessionId, close);
  browser.process.on('exit', close);

  await Promise.all([
    link.start(),
    brokenPages.start(),
    page('Inspector.enable'),
    page('Fetch.enable', {
      patterns: (['Request', 'Response'] as const).map((requestStage) => ({
        resourceType: 'Document',
        requestStage,
      })),
    }),
  ]);
  // The first page may still be on its way: what it can't tell now, it tells when it has come.
  focused = (await link.run('document.hasFocus()').catch(() => false)) === true;
  await state.read();
  if (options.windowed) await centre(options.windowed).catch(() => {});

  async function centre(size: { width: number; height: number }): Promise<void> {
    const screen = '({ width: screen.availWidth, height: screen.availHeight })';
    const { width, height } = (await link.run<typeof size>(screen)) ?? size;
    // The practice counter's window stands at the right edge, and says how much it takes. On a small screen it gives
    // way, but for a strip by which it can be touched.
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
    void order('Page.navigate', { url: navigation.begin(url.href) });
  }

  return {
    on: (name, listener) => void events.on(name, listener as never),
    load,
    url: () => address,
    isDestroyed: () => destroyed,
    show: bringToFront,
    focus: bringToFront,
    blur: () => {
      for (const enabled of [true, false]) void order('Emulation.setFocusEmulationEnabled', { enabled });
    },
    restore: () => void state.set('normal').catch(() => {}),
    minimize: state.minimize,
    isFocused: () => focused,
    isMinimized: () => state.is('minimized'),
    isFullScreen: () => state.is('fullscreen'),
    setFullScreen: (full) => void state.set(full ? 'fullscreen' : 'normal').catch(() => {}),
    focusPage: bringToFront,
    pageHasFocus: async () => (await link.run<boolean>('document.hasFocus()').catch(() => null)) ?? null,
    repaint: () => void link.run(REPAINT).catch(() => {}),
    zoom: link.zoom,
    setZoom: link.setZoom,
    push: link.push,
  };
}

/** The browser opens its window a moment after it has taken the pipe. */
async function pageTarget({ tools, process }: Browser): Promise<string> {
  while (process.exitCode === null) {
    const { targetInfos } = await tools.send('Target.getTargets');
    const page = targetInfos.find((target) => target.type === 'page');
    if (page) return page.targetId;
    await pause(20);
  }
  throw new Error('The browser ended before it had opened its window');
}
