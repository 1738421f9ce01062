import type { Host } from '../host.ts';
import type { ShellWindow } from './shell.ts';

/**
 * Switches the main window between full screen and normal size. The page learns of every change, and the
 * cashier's own choice is saved.
 */
export function watchFullScreen(
  host: Pick<Host, 'config' | 'handle'>,
  getLiveWindow: () => ShellWindow | null,
) {
  function toggleFullScreen(): void {
    const window = getLiveWindow();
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

  host.handle({
    'toggle-fullscreen': () => {
      toggleFullScreen();
      return { success: true };
    },
  });

  return {
    watch(window: ShellWindow): void {
      window.on('enter-full-screen', () => window.push('fullscreen-changed', true));
      window.on('leave-full-screen', (byKey) => {
        window.push('fullscreen-changed', false);
        if (byKey) rememberFullScreen(false);
      });
      window.on('full-screen-key', toggleFullScreen);
    },
  };
}
