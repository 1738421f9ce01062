import { EventEmitter } from 'node:events';
import { pathToFileURL } from 'node:url';
import { BINDING, RECEIVER } from '../bridge/page-script.ts';
import type { Browser } from './browser.ts';
import { watchNavigation } from './navigation.ts';
import { type PageNews, watchScript } from './page-watch.ts';
import type { ShellWindow, WindowEvents, WindowOptions } from './shell.ts';

type WindowState = 'normal' | 'maximized' | 'minimized' | 'fullscreen';

/** Marks a page that has its script, so that no page gets it twice. */
const WATCHED = '__torvelWatched';

interface PageContext {
  id: number;
  uniqueId: string;
  origin: string;
  auxData: { isDefault: boolean; frameId: string };
}

/** Binds the one window that the browser has opened with `options.firstPage`. */
export async function bindWindow(browser: Browser, options: WindowOptions): Promise<ShellWindow> {
  const { tools } = browser;
  const events = new EventEmitter<WindowEvents>();

  const targetId = await pageTarget(browser);
  const { sessionId } = await tools.send<{ sessionId: string }>('Target.attachToTarget', {
    targetId,
    flatten: true,
  });
  const page = <Answer = Record<string, never>>(method: string, params?: object) =>
    tools.send<Answer>(method, params, sessionId);
  /** For commands whose failure means no more than that the page or the window has gone. */
  const order = (method: string, params?: object) => page(method, params).catch(() => {});

  let address = '';
  let context: PageContext | null = null;
  let destroyed = false;
  let focused = false;
  let state = 'normal' as WindowState;
  let asked: WindowState | null = null;
  let backToFullScreen = false;
  /** A state that nobody is meant to notice, between full screen and minimised. */
  let onTheWay = false;
  let zoom = 1;
  /** The first page is on its way to the screen before it can be given its script: it gets it late. */
  let opening = true;

  async function centre({ width, height }: { width: number; height: number }): Promise<void> {
    await setState('normal');
    const screen = await run('({ width: screen.availWidth, height: screen.availHeight })');
    const free = screen.result?.value as { width: number; height: number };
    const [left, top] = [(free.width - width) / 2, (free.height - height) / 2].map((edge) =>
      Math.max(0, Math.round(edge)),
    );
    const { windowId } = await tools.send<{ windowId: number }>('Browser.getWindowForTarget', { targetId });
    await tools.send('Browser.setWindowBounds', { windowId, bounds: { left, top, width, height } });
  }

  // ---- which page may use the bridge

  let serverOrigin: string | null = null;
  let scriptId: string | null = null;

  const mayUseBridge = (origin: string) => origin.startsWith('file:') || origin === serverOrigin;

  function pageScript(): string {
    return `if (self === top && !self.${WATCHED}) {
      Object.defineProperty(self, '${WATCHED}', { value: true });
      ${watchScript({ binding: BINDING, zoom })}
      if (location.protocol === 'file:' || location.origin === ${JSON.stringify(serverOrigin)}) {
        ${options.bridgeScript}
      }
    }`;
  }

  async function installPageScript(): Promise<void> {
    const old = scriptId;
    const added = await page<{ identifier: string }>('Page.addScriptToEvaluateOnNewDocument', {
      source: pageScript(),
    });
    scriptId = added.identifier;
    if (old) await page('Page.removeScriptToEvaluateOnNewDocument', { identifier: old });
  }

  function run(expression: string): Promise<{ result?: { value?: unknown } }> {
    if (!context) return Promise.reject(new Error('The window shows no page'));
    return page('Runtime.evaluate', {
      expression,
      uniqueContextId: context.uniqueId,
      returnByValue: true,
      silent: true,
    });
  }

  async function hear(call: { name: string; payload: string; executionContextId: number }): Promise<void> {
    const from = context;
    if (call.name !== BINDING || !from || call.executionContextId !== from.id) return;
    const message = JSON.parse(call.payload);
    if (message.news) return hearNews(message.news);
    if (!mayUseBridge(from.origin)) return;
    const reply = await options
      .answer(message.name, message.args)
      .then((value) => `answer(${message.id}, ${JSON.stringify(value) ?? 'undefined'})`)
      .catch((error) => `fail(${message.id}, ${JSON.stringify(String(error?.message ?? error))})`);
    await order('Runtime.evaluate', {
      expression: `${RECEIVER}.${reply}`,
      uniqueContextId: from.uniqueId,
      silent: true,
    });
  }

  // ---- focus and window state

  function hearNews(news: PageNews): void {
    if (news === 'full-screen-key') events.emit('full-screen-key');
    else if (news === 'size') void readState();
    else if (focused !== (news === 'focus')) {
      focused = news === 'focus';
      events.emit(news);
      void readState();
    }
  }

  async function readState(): Promise<void> {
    const answer = await tools
      .send<{ bounds: { windowState: WindowState } }>('Browser.getWindowForTarget', { targetId })
      .catch(() => null);
    if (answer) adopt(answer.bounds.windowState);
  }

  function adopt(now: WindowState): void {
    const before = state;
    if (now === before) return;
    state = now;
    const wanted = asked === now;
    asked = null;
    if (onTheWay) return;
    if (now === 'fullscreen') events.emit('enter-full-screen');
    else if (before === 'minimized' && !backToFullScreen) events.emit('restore');
    else if (before === 'fullscreen' && now !== 'minimized') events.emit('leave-full-screen', !wanted);
    if (before === 'minimized') void comeUp(backToFullScreen);
    if (now !== 'minimized') backToFullScreen = false;
  }

  /** The page of a window that was down has no focus, and the scanner's keys would be lost. */
  async function comeUp(toFullScreen: boolean): Promise<void> {
    if (toFullScreen) await setState('fullscreen').catch(() => {});
    await order('Page.bringToFront');
  }

  async function setState(next: WindowState): Promise<void> {
    const { windowId } = await tools.send<{ windowId: number }>('Browser.getWindowForTarget', { targetId });
    asked = next;
    await tools.send('Browser.setWindowBounds', { windowId, bounds: { windowState: next } });
    // The window system obeys in its own time, or not at all.
    for (let looks = 0; looks < 20 && state !== next; looks++) {
      await readState();
      if (state !== next) await new Promise((resolve) => setTimeout(resolve, 25));
    }
  }

  const { frameTree } = await page<{ frameTree: { frame: { id: string; url: string } } }>(
    'Page.getFrameTree',
  );
  const mainFrame = frameTree.frame.id;
  address = frameTree.frame.url;

  tools.on('Runtime.executionContextCreated', sessionId, ({ context: made }: { context: PageContext }) => {
    if (!made.auxData.isDefault || made.auxData.frameId !== mainFrame) return;
    context = made;
    if (opening) run(pageScript()).catch(() => {});
  });
  tools.on('Runtime.bindingCalled', sessionId, (call: never) => {
    // Any page can call with anything: nonsense must not end the program.
    hear(call).catch((error) => console.error('A call of the page made no sense:', error));
  });
  const navigation = watchNavigation({
    mainFrame,
    folders: options.pageFolders.map((folder) => `${pathToFileURL(folder).href}/`),
    order,
    emit: (name, ...args) => void events.emit(name, ...(args as never)),
  });
  tools.on('Fetch.requestPaused', sessionId, navigation.paused);
  tools.on('Page.frameNavigated', sessionId, ({ frame }: { frame: { id: string; url: string } }) => {
    if (frame.id === mainFrame) address = frame.url;
  });
  tools.on('Page.loadEventFired', sessionId, () => {
    opening = false;
    events.emit('load-finished');
  });
  tools.on('Inspector.targetCrashed', sessionId, () => void order('Page.reload'));
  tools.on('Inspector.detached', sessionId, close);
  browser.process.on('exit', close);

  function close(): void {
    if (destroyed) return;
    destroyed = true;
    context = null;
    events.emit('closed');
  }

  await Promise.all([
    page('Runtime.enable'),
    page('Runtime.addBinding', { name: BINDING }),
    page('Page.enable'),
    page('Inspector.enable'),
    installPageScript(),
    page('Fetch.enable', {
      patterns: ['Request', 'Response'].map((requestStage) => ({ resourceType: 'Document', requestStage })),
    }),
  ]);
  await run(pageScript()).catch(() => {});
  focused = (await run('document.hasFocus()')).result?.value === true;
  await readState();
  if (options.windowed) await centre(options.windowed).catch(() => {});

  async function load(target: { file: string } | { url: string }): Promise<void> {
    const url = new URL('file' in target ? pathToFileURL(target.file) : target.url);
    const stillWanted = navigation.begin(url.href);
    if (url.protocol !== 'file:' && url.origin !== serverOrigin) {
      serverOrigin = url.origin;
      await installPageScript();
    }
    if (stillWanted()) await page('Page.navigate', { url: url.href });
  }

  return {
    on: (name, listener) => void events.on(name, listener as never),
    load: (target) => void load(target).catch(() => {}),
    url: () => address,
    isDestroyed: () => destroyed,
    show: () => void order('Page.bringToFront'),
    focus: () => void order('Page.bringToFront'),
    blur: () => {
      for (const enabled of [true, false]) void order('Emulation.setFocusEmulationEnabled', { enabled });
    },
    restore: () => void setState('normal').catch(() => {}),
    async minimize() {
      // The browser refuses to minimise a full-screen window, so the way leads through a normal one.
      const wasFull = state === 'fullscreen';
      if (wasFull) {
        onTheWay = true;
        await setState('normal').finally(() => {
          onTheWay = false;
        });
      }
      backToFullScreen = wasFull;
      await setState('minimized');
    },
    isFocused: () => focused,
    isMinimized: () => state === 'minimized',
    isFullScreen: () => state === 'fullscreen',
    setFullScreen: (full) => void setState(full ? 'fullscreen' : 'normal').catch(() => {}),
    focusPage: () => void order('Page.bringToFront'),
    async pageHasFocus() {
      const answer = await run('document.hasFocus()').catch(() => null);
      const value = answer?.result?.value;
      return typeof value === 'boolean' ? value : null;
    },
    repaint: () => {
      const flicker = `{ const { style } = document.documentElement; style.opacity = '0.999';
        requestAnimationFrame(() => requestAnimationFrame(() => style.removeProperty('opacity'))); }`;
      run(flicker).catch(() => {});
    },
    zoom: () => zoom,
    setZoom: (factor) => {
      zoom = factor;
      installPageScript().catch(() => {});
      run(`document.documentElement.style.setProperty('--zoom', ${Number(factor)})`).catch(() => {});
    },
    push: (name, payload) => {
      if (!context || !mayUseBridge(context.origin)) return;
      const json = payload === undefined ? 'undefined' : JSON.stringify(payload);
      run(`${RECEIVER}.push(${JSON.stringify(name)}, ${json})`).catch(() => {});
    },
  };
}

/** The browser opens its window a moment after it has taken the pipe. */
async function pageTarget({ tools, process }: Browser): Promise<string> {
  while (process.exitCode === null) {
    const { targetInfos } = await tools.send<{ targetInfos: { type: string; targetId: string }[] }>(
      'Target.getTargets',
    );
    const page = targetInfos.find((target) => target.type === 'page');
    if (page) return page.targetId;
    await new Promise((resolve) => setTimeout(resolve, 20));
  }
  throw new Error('The browser ended before it had opened its window');
}
