import type { Host } from '../host.ts';
import { isLocalPage, isOfflinePosPage, isServerPosPage, leadsTo } from './page-addresses.ts';
import { pageFile } from './page-files.ts';
import type { FailedLoad, Navigation, ShellWindow } from './shell.ts';

/** Decides which page the main window shows: where the cashier may go, and what comes if a page fails. */
export function createRouter(
  host: Pick<Host, 'state' | 'config' | 'shell' | 'session' | 'handle'>,
  getLiveWindow: () => ShellWindow | null,
) {
  function showPage(name: string): void {
    // Anyone may open these pages. After them, a POS page opens only with a PIN.
    if (['setup', 'select_cashier', 'pin'].includes(name)) host.session.lock();
    getLiveWindow()?.load({ file: pageFile(host.shell.userDataPath, name) });
  }

  function showServerPos(sessionId: string): void {
    const { server_url } = host.config.load();
    const query = new URLSearchParams({ session_id: sessionId });
    getLiveWindow()?.load({ url: `${server_url}/api/cashier-app/auth-redirect?${query}` });
  }

  function navigateTo(page: string): void {
    if (page !== 'setup' && !host.config.load().cash_register_id) {
      console.log('Касса не привязана - открываем настройку');
      showPage('setup');
    } else if (page === 'pos') openPos();
    else if (['setup', 'select_cashier', 'loading', 'pin'].includes(page)) showPage(page);
  }

  function openPos(): void {
    const { isOnline, sessionId } = host.state;
    if (!host.session.maySell()) {
      console.log('PIN не проверен - идём на выбор кассира');
      showPage('select_cashier');
    } else if (!isOnline) {
      console.log('Оффлайн режим - загружаем локальную версию POS');
      showPage('pos_offline');
    } else if (sessionId && host.session.sessionOwnerMatchesSelectedCashier()) showServerPos(sessionId);
    else {
      const name = host.config.getSelectedCashier()?.display_name;
      console.log('Онлайн без сессии - загружаем локальную версию POS для кассира:', name);
      showPage('pos_offline');
    }
  }

  /**
   * Cashiers sign in and out only on the till's own pages. If a page opens an address with "/login" or
   * "/logout", the list of cashiers is shown instead, and "/logout" signs the cashier out. A POS page is also
   * replaced by this list if no PIN was checked.
   */
  function redirectForbiddenNavigation(navigation: Navigation): void {
    console.log('Will navigate to:', navigation.url.split('?')[0]);
    if ((isServerPosPage(navigation.url) || isOfflinePosPage(navigation.url)) && !host.session.maySell()) {
      navigation.cancel();
      showPage('select_cashier');
      return;
    }
    const isLogout = leadsTo(navigation.url, '/logout');
    if (!isLogout && !leadsTo(navigation.url, '/login')) return;
    navigation.cancel();
    console.log('Blocked navigation to login/logout, redirecting to cashier selection');
    if (isLogout) {
      host.session.signOut().catch((error) => {
        console.log('will-navigate logout: clearSession:', error.message);
      });
    }
    showPage('select_cashier');
  }

  function handleFailedLoad({ url, code, text }: FailedLoad): void {
    console.log('Failed to load:', url.split('?')[0], code, text);
    const isOnScreen = !isLocalPage(url) && url === getLiveWindow()?.url();
    if (!(isServerPosPage(url) || isOnScreen) || !host.session.maySell()) return;
    // The server has ended the session. Without it, the till signs the cashier in again by itself.
    if (code === 'HTTP 401') host.session.dropSession();
    console.log('Loading offline POS page...');
    showPage('pos_offline');
  }

  host.handle({ 'navigate-to': navigateTo });

  return {
    showServerPos,
    watch(window: ShellWindow): void {
      window.on('navigate', redirectForbiddenNavigation);
      window.on('load-failed', handleFailedLoad);
    },
  };
}
