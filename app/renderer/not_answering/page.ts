/*
 * Lets the cashier close or restart the program, and asks for a reboot of the computer if
 * restarting fails.
 */
import { whenBridgeReady } from '../lib/bridge.ts';
import { byId } from '../lib/elements.ts';

whenBridgeReady((host) => {
  byId('close').onclick = () => host.exitApp();
  byId('restart').onclick = () => {
    byId('status').textContent = 'Перезапуск...';
    host.restartApp().catch(() => {
      byId('status').textContent = 'Не удалось завершить кассу. Перезагрузите компьютер.';
    });
  };
});
