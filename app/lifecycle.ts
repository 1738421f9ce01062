import { type Host, SYNC_SETTINGS } from './host.ts';

/**
 * The process ends after this time in any case. If it hung while closing, it would keep the instance lock,
 * and the till could not start again.
 */
const HARD_EXIT_MS = 8000;
const CLOSE_DEVICES_MS = 2000;
const CLOSE_DATABASE_MS = 5000;

const wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms).unref());

/** Opens the main window, and at the same time the database and the devices. Sends the first probe. */
export async function startUp(host: Host): Promise<void> {
  await Promise.all([host.window.create(), openDatabaseAndDevices(host)]);
}

async function openDatabaseAndDevices({ database, devices, link, state }: Host): Promise<void> {
  try {
    await database.init();
    console.log('Локальная БД инициализирована');
    state.pendingDbRecovery = await database.getRecovery().catch(() => null);
    if (state.pendingDbRecovery) {
      console.warn('Локальная БД восстановлена после повреждения:', state.pendingDbRecovery);
    }
    const timezone = await database.getTimezone();
    if (timezone) {
      state.shopTimezone = timezone;
      console.log('Timezone загружен из БД:', timezone);
    } else console.log('Timezone не найден в БД, будет загружен при синхронизации');
    await database.cleanupOldSales(SYNC_SETTINGS.salesHistoryDays);
  } catch (error) {
    // The till starts anyway. Its first page tries to open the database again.
    console.error('Ошибка инициализации БД:', error);
    return;
  }
  link.connForceState(await link.checkConnection());
  console.log('Начальный статус онлайн:', state.isOnline);
  await devices.open();
}

/** Closes the devices and the database before the program ends: only once, and in a limited time. */
export function registerQuitHandlers({ shell, database, devices, handle }: Host): void {
  let isClosing = false;
  // If somebody starts the till again while it is closing, it must start again afterwards.
  shell.onSecondCopy(() => {
    if (isClosing) shell.relaunch();
  });

  async function closeAndExit(): Promise<void> {
    setTimeout(() => shell.exit(0), HARD_EXIT_MS).unref();
    await Promise.race([devices.close(), wait(CLOSE_DEVICES_MS)]);
    await Promise.race([database.close().catch(() => {}), wait(CLOSE_DATABASE_MS)]);
    shell.exit(0);
  }

  shell.onQuit(() => {
    if (!isClosing) {
      isClosing = true;
      void closeAndExit();
    }
    return 'hold';
  });

  handle({
    'exit-app': () => shell.quit(),
    'restart-app': () => {
      console.log('Перезапуск приложения...');
      shell.relaunch();
      shell.quit();
    },
  });
}
