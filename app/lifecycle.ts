import { type Host, SYNC_SETTINGS } from './host.ts';

/** A process that hangs in its last steps would keep the instance lock, and the till would not start again. */
const HARD_EXIT_MS = 8000;
const CLOSE_DEVICES_MS = 2000;
const CLOSE_DATABASE_MS = 5000;

const wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms).unref());

/** Opens the window, and alongside its first page the database, the first look at the server and the devices. */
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
    // The pages open the database again by themselves.
    console.error('Ошибка инициализации БД:', error);
    return;
  }
  link.connForceState(await link.checkConnection());
  console.log('Начальный статус онлайн:', state.isOnline);
  await devices.open();
}

/** Whoever ends the program, and however often: what is open is closed once, in a bounded time. */
export function registerQuitHandlers({ shell, database, devices, addHandlers }: Host): void {
  let isClosing = false;
  // Whoever starts the till while it still closes wants it open.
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

  addHandlers({
    'exit-app': () => shell.quit(),
    'restart-app': () => {
      console.log('Перезапуск приложения...');
      shell.relaunch();
      shell.quit();
    },
  });
}
