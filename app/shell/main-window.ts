import type { Handlers, RequestName } from '../bridge/contract.ts';
import { bridgeScript } from '../bridge/page-script.ts';
import type { Host, MainWindow } from '../host.ts';
import { watchAbsence } from './absence.ts';
import { isOwnPos } from './addresses.ts';
import { watchFullScreen } from './full-screen.ts';
import { pageFolders } from './page-files.ts';
import { createRouter } from './router.ts';
import type { ShellWindow } from './shell.ts';

/** A server writes its page's markup itself; what makes it a POS page is that the scripts which sell have run. */
const IS_POS_PAGE = `typeof renderCart === 'function' && typeof completeSale === 'function'`;

export function createMainWindow(
  host: Pick<Host, 'version' | 'state' | 'config' | 'shell' | 'focus' | 'session' | 'telemetry' | 'handle'>,
  /** The handlers that all modules have registered; complete when the window is made. */
  handlers: Handlers,
): MainWindow {
  let window: ShellWindow | null = null;
  const live = () => (window && !window.isDestroyed() ? window : null);

  const router = createRouter(host, live);
  const fullScreen = watchFullScreen(host, live);
  const absence = watchAbsence(host, live);

  async function answer(name: string, args: unknown[]): Promise<unknown> {
    const handler = handlers[name as RequestName] as ((...args: unknown[]) => unknown) | undefined;
    if (!handler) throw new Error(`Неизвестный запрос: ${name}`);
    return handler(...args);
  }

  async function create(): Promise<void> {
    const made = await host.shell.openWindow({
      windowed: host.config.load().fullscreen === false ? { width: 1024, height: 768 } : null,
      pageFolders: pageFolders(host.shell.userDataPath),
      bridgeScript: bridgeScript(Object.keys(handlers) as RequestName[]),
      signOfLife: IS_POS_PAGE,
      answer,
    });
    window = made;

    made.on('closed', () => {
      window = null;
      host.shell.quit();
    });
    for (const part of [router, fullScreen, absence]) part.watch(made);
    made.on('load-finished', settle);
    settle();
  }

  /** Whoever starts the program a second time looks for this window. */
  host.shell.onSecondCopy(() => {
    const window = live();
    if (window?.isMinimized()) window.restore();
    window?.show();
    window?.focus();
  });

  /** A keyboard scanner types into whichever window has the focus: after each page that must be ours. */
  function settle(): void {
    const window = live();
    window?.push('fullscreen-changed', window.isFullScreen());
    setTimeout(() => host.focus.refocusMainWindow(), 50);
    setTimeout(() => host.focus.heal('navigation').catch(() => {}), 400);
  }

  host.handle({
    'set-zoom': (factor) => {
      live()?.setZoom(factor);
      return { success: true };
    },
    'get-zoom': () => live()?.zoom() ?? 1,
    'get-app-version': () => host.version,
    'get-config': () => host.config.load(),
    'reset-config': () =>
      host.config.clear() ? { success: true } : { success: false, error: 'Не удалось удалить настройки' },
  });

  return {
    current: () => window,
    create,
    showServerPos: router.showServerPos,
    isOnPosOfflinePage: () => isOwnPos(live()?.url() ?? ''),
    minimizedByCashier: absence.minimizedByCashier,
    push: (name, payload) => live()?.push(name, payload),
  };
}
