import type { RequestHandlers, RequestName } from '../bridge/contract.ts';
import { bridgeScript } from '../bridge/page-script.ts';
import type { Host, MainWindow } from '../host.ts';
import { watchFullScreen } from './full-screen.ts';
import { watchInactiveWindow } from './inactive-window.ts';
import { isOfflinePosPage } from './page-addresses.ts';
import { pageFolders } from './page-files.ts';
import { createRouter } from './router.ts';
import type { ShellWindow } from './shell.ts';

/**
 * Recognises a working POS page of the server. Each server writes its own HTML, so only
 * the scripts for selling count.
 */
const IS_POS_PAGE_SCRIPT = `typeof renderCart === 'function' && typeof completeSale === 'function'`;

export function createMainWindow(
  host: Pick<Host, 'version' | 'state' | 'config' | 'shell' | 'focus' | 'session' | 'telemetry' | 'handle'>,
  /** The handlers of all modules. The list is complete when the main window is created. */
  handlers: RequestHandlers,
): MainWindow {
  let window: ShellWindow | null = null;
  const getLiveWindow = () => (window && !window.isDestroyed() ? window : null);

  const router = createRouter(host, getLiveWindow);
  const fullScreen = watchFullScreen(host, getLiveWindow);
  const inactiveWindow = watchInactiveWindow(host, getLiveWindow);

  async function answerRequest(name: string, args: unknown[]): Promise<unknown> {
    const handler = handlers[name as RequestName] as ((...args: unknown[]) => unknown) | undefined;
    if (!handler) throw new Error(`Неизвестный запрос: ${name}`);
    return handler(...args);
  }

  async function create(): Promise<void> {
    const newWindow = await host.shell.openWindow({
      windowSize: host.config.load().fullscreen === false ? { width: 1024, height: 768 } : null,
      pageFolders: pageFolders(host.shell.userDataPath),
      bridgeScript: bridgeScript(Object.keys(handlers) as RequestName[]),
      isWorkingPageScript: IS_POS_PAGE_SCRIPT,
      answer: answerRequest,
    });
    window = newWindow;

    newWindow.on('closed', () => {
      window = null;
      host.shell.quit();
    });
    for (const part of [router, fullScreen, inactiveWindow]) part.watch(newWindow);
    newWindow.on('load-finished', focusLoadedPage);
    focusLoadedPage();
  }

  /** A cashier who starts the program a second time is looking for this window. */
  host.shell.onSecondCopy(() => {
    const window = getLiveWindow();
    if (window?.isMinimized()) window.restore();
    window?.show();
    window?.focus();
  });

  /**
   * A barcode scanner types into the window that has the focus. So the main window gets
   * the focus after every page load.
   */
  function focusLoadedPage(): void {
    const window = getLiveWindow();
    window?.push('fullscreen-changed', window.isFullScreen());
    setTimeout(() => host.focus.refocusMainWindow(), 50);
    setTimeout(() => host.focus.heal('navigation').catch(() => {}), 400);
  }

  host.handle({
    'set-zoom': (factor) => {
      getLiveWindow()?.setZoom(factor);
      return { success: true };
    },
    'get-zoom': () => getLiveWindow()?.zoom() ?? 1,
    'get-app-version': () => host.version,
    'get-config': () => host.config.load(),
    'reset-config': () =>
      host.config.clear() ? { success: true } : { success: false, error: 'Не удалось удалить настройки' },
  });

  return {
    current: () => window,
    create,
    showServerPos: router.showServerPos,
    isOnPosOfflinePage: () => isOfflinePosPage(getLiveWindow()?.url() ?? ''),
    isMinimizedByCashier: inactiveWindow.isMinimizedByCashier,
    push: (name, payload) => getLiveWindow()?.push(name, payload),
  };
}
