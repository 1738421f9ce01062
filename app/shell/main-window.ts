import { existsSync } from 'node:fs';
import { join, resolve } from 'node:path';
import type { Handlers, RequestName } from '../bridge/contract.ts';
import { bridgeScript } from '../bridge/page-script.ts';
import type { Host, MainWindow } from '../host.ts';
import type { Navigation, ShellWindow } from './shell.ts';

/** The pages that came with the program; an installed page bundle stands before them. */
const BUILT_IN_PAGES = resolve(import.meta.dirname, '../../build/renderer');

/** Counts a time into the named span that it falls in: the support reads spans, not milliseconds. */
function bucket(ms: number, spans: [below: number, name: string][], beyond: string): string {
  return spans.find(([below]) => ms < below)?.[1] ?? beyond;
}

/** The path of an address, or the empty text: ids in queries and folder names must not look like pages. */
function pathOf(address: string): string {
  return URL.parse(address)?.pathname ?? '';
}

const isLocal = (address: string) => address.startsWith('file:');
/** A local page that leaves for "/logout" asks for a file of that name, on Windows one of its own drive. */
const leadsTo = (address: string, page: '/login' | '/logout') =>
  isLocal(address) ? pathOf(address).endsWith(page) : pathOf(address).includes(page);
const isServerPos = (address: string) =>
  !isLocal(address) && /^\/(pos|api\/cashier-app)(\/|$)/.test(pathOf(address));

export function createMainWindow(
  host: Pick<
    Host,
    'version' | 'switches' | 'state' | 'config' | 'shell' | 'focus' | 'session' | 'telemetry' | 'handle'
  >,
  /** The handlers that all modules have registered; complete when the window is made. */
  handlers: Handlers,
): MainWindow {
  let window: ShellWindow | null = null;

  let minimized: { at: number; fromFullScreen: boolean } | null = null;
  let blurred: { at: number; cause: 'print' | 'minimize' | null } | null = null;

  const overridePages = () => join(host.shell.userDataPath, 'renderer-override');
  const live = () => (window && !window.isDestroyed() ? window : null);

  function pageFile(name: string): string {
    const installed = join(overridePages(), `${name}.html`);
    return existsSync(installed) ? installed : join(BUILT_IN_PAGES, `${name}.html`);
  }

  function showPage(name: string): void {
    live()?.load({ file: pageFile(name) });
  }

  function showServerPos(sessionId: string): void {
    const { server_url } = host.config.load();
    const query = new URLSearchParams({ session_id: sessionId });
    live()?.load({ url: `${server_url}/api/cashier-app/auth-redirect?${query}` });
  }

  // ---- where the cashier may go

  function navigateTo(page: string): void {
    if (page !== 'setup' && !host.config.load().cash_register_id) {
      console.log('Касса не привязана - открываем настройку');
      showPage('setup');
    } else if (page === 'pos') openPos();
    else if (['setup', 'select_cashier', 'loading', 'pin'].includes(page)) showPage(page);
  }

  function openPos(): void {
    const { isOnline, sessionId } = host.state;
    const cashier = host.config.getSelectedCashier();
    if (!isOnline) {
      console.log('Оффлайн режим - загружаем локальную версию POS');
      showPage('pos_offline');
    } else if (sessionId && host.session.sessionOwnerMatchesSelectedCashier()) showServerPos(sessionId);
    else if (cashier?.id) {
      console.log('Онлайн без сессии - загружаем локальную версию POS для кассира:', cashier.display_name);
      showPage('pos_offline');
    } else {
      console.log('Онлайн без сессии и кассира - идём на выбор кассира');
      showPage('select_cashier');
    }
  }

  /** Signing in and out belongs to the till's own pages: the server's never open in this window. */
  function guard(navigation: Navigation): void {
    console.log('Will navigate to:', navigation.url.split('?')[0]);
    const leaves = leadsTo(navigation.url, '/logout');
    if (!leaves && !leadsTo(navigation.url, '/login')) return;
    navigation.cancel();
    console.log('Blocked navigation to login/logout, redirecting to cashier selection');
    if (leaves) {
      host.session.signOut().catch((error) => {
        console.log('will-navigate logout: clearSession:', error.message);
      });
    }
    showPage('select_cashier');
  }

  // ---- focus and minimising

  function lostFocus(): void {
    const printing = host.state.printingSince !== 0;
    if (printing) host.state.printLostFocus = true;
    blurred = { at: Date.now(), cause: printing ? 'print' : minimized ? 'minimize' : null };
  }

  function gotFocus(): void {
    if (!window?.isMinimized()) cameBack('focus');
    if (!blurred) return;
    const { at, cause } = blurred;
    blurred = null;
    const address = window?.url() ?? '';
    host.telemetry.trackDebugEvent('pos.window.focus_lost', {
      bucket: bucket(
        Date.now() - at,
        [
          [3000, 'lt3s'],
          [10_000, '3to10s'],
        ],
        'gt10s',
      ),
      page: isOnPosOfflinePage() ? 'offline' : isServerPos(address) ? 'online' : 'other',
      ...(cause && { cause }),
    });
  }

  async function minimize() {
    const window = live();
    if (!window) return { success: false, error: 'no_window' };
    if (window.isMinimized()) return { success: true };
    const mine = { at: Date.now(), fromFullScreen: window.isFullScreen() };
    minimized = mine;
    try {
      await window.minimize();
    } catch (error) {
      minimized = null;
      return { success: false, error: (error as Error).message };
    }
    setTimeout(() => {
      // A refused minimise must not switch the focus keeper off for good.
      if (minimized !== mine || !live() || window.isMinimized()) return;
      minimized = null;
      host.telemetry.trackDebugEvent('pos.window.minimized', {
        via: 'failed',
        fullscreen: mine.fromFullScreen,
      });
    }, 1500);
    return { success: true };
  }

  function cameBack(via: 'enter-full-screen' | 'restore' | 'focus'): void {
    if (!minimized) return;
    const { at, fromFullScreen } = minimized;
    minimized = null;
    window?.repaint();
    host.telemetry.trackDebugEvent('pos.window.minimized', {
      via,
      fullscreen: fromFullScreen,
      bucket: bucket(
        Date.now() - at,
        [
          [10_000, 'lt10s'],
          [60_000, '10to60s'],
          [600_000, '1to10m'],
        ],
        'gt10m',
      ),
    });
  }

  // ---- full screen

  function toggleFullScreen(): void {
    const window = live();
    if (!window) return;
    const full = !window.isFullScreen();
    window.setFullScreen(full);
    window.push('fullscreen-changed', full);
    rememberFullScreen(full);
  }

  function rememberFullScreen(full: boolean): void {
    const config = host.config.load();
    if (config.fullscreen !== full && !host.config.save({ ...config, fullscreen: full })) {
      console.log('fullscreen: не удалось запомнить выбор:', 'config.json');
    }
  }

  const isOnPosOfflinePage = () => {
    const address = live()?.url() ?? '';
    return isLocal(address) && pathOf(address).endsWith('/pos_offline.html');
  };

  async function answer(name: string, args: unknown[]): Promise<unknown> {
    const handler = handlers[name as RequestName] as ((...args: unknown[]) => unknown) | undefined;
    if (!handler) throw new Error(`Неизвестный запрос: ${name}`);
    return handler(...args);
  }

  async function create(): Promise<void> {
    const made = await host.shell.openWindow({
      firstPage: pageFile(host.config.isConfigured() ? 'loading' : 'setup'),
      windowed: host.config.load().fullscreen === false ? { width: 1024, height: 768 } : null,
      pageFolders: [BUILT_IN_PAGES, overridePages()],
      developerTools: host.switches.includes('--dev'),
      bridgeScript: bridgeScript(Object.keys(handlers) as RequestName[]),
      answer,
    });
    window = made;

    made.on('closed', () => {
      window = null;
      host.shell.quit();
    });
    made.on('enter-full-screen', () => {
      made.push('fullscreen-changed', true);
      cameBack('enter-full-screen');
    });
    made.on('leave-full-screen', (byKey) => {
      made.push('fullscreen-changed', false);
      if (byKey) rememberFullScreen(false);
    });
    made.on('restore', () => cameBack('restore'));
    made.on('full-screen-key', toggleFullScreen);
    made.on('focus', gotFocus);
    made.on('blur', lostFocus);
    made.on('navigate', guard);
    made.on('load-failed', ({ url, code, text }) => {
      console.log('Failed to load:', url.split('?')[0], code, text);
      if (!isServerPos(url)) return;
      console.log('Loading offline POS page...');
      showPage('pos_offline');
    });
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
    'navigate-to': navigateTo,
    'toggle-fullscreen': () => {
      toggleFullScreen();
      return { success: true };
    },
    'minimize-window': minimize,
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
    showServerPos,
    isOnPosOfflinePage,
    minimizedByCashier: () => minimized !== null,
    push: (name, payload) => live()?.push(name, payload),
  };
}
