import { fileURLToPath } from 'node:url';
import type { ConfigStore } from '../host.ts';
import { errorText } from '../records/result.ts';
import type { LocalDatabase } from './database.ts';
import { type DatabaseThread, startDatabaseThread, workerFile } from './database-thread.ts';
import type { serveDatabase } from './serve.ts';
import { databaseFile } from './shop-file.ts';

/**
 * After up to this many crashes in a row, a new worker thread is started. After one more, the database
 * switches to direct mode.
 */
const MAX_RESPAWNS = 5;
/** If a worker thread has run longer than this, its crash counts as the first one of a new series. */
const CRASH_WINDOW_MS = 60_000;

/** The database must not seem to have these methods. Otherwise `await` would take it for a promise. */
const PROMISE_METHODS = new Set(['then', 'catch', 'finally']);

interface DatabaseOptions {
  userDataPath: string;
  config: Pick<ConfigStore, 'load'>;
  log?: Pick<Console, 'log' | 'error'>;
}

/**
 * The local database. Every operation is a method that returns a promise. The operations run in a worker
 * thread, so that long work does not block scans and the POS page. If `config.json` forbids this, or if the
 * thread keeps crashing, the database switches to direct mode: the operations then run in the host's own
 * thread until the program ends.
 * After `close`, the next call opens the database of the shop with which the till is then paired.
 */
export function createDatabase({ userDataPath, config, log = console }: DatabaseOptions): LocalDatabase {
  let mode: 'worker' | 'direct' | null = null;
  let thread: DatabaseThread | null = null;
  let directDatabase: Promise<ReturnType<typeof serveDatabase>> | null = null;
  /**
   * The file is remembered, so that a new thread can open it after a crash even if the settings can't be read
   * at that moment.
   */
  let file: string | null = null;
  let generation = 0;
  let crashes = 0;

  function chooseMode(): 'worker' | 'direct' {
    if (mode) return mode;
    if (isWorkerForbidden()) return switchToDirectMode('db_worker_enabled=false в config.json');
    log.log('[db-proxy] режим: worker');
    mode = 'worker';
    return mode;
  }

  function isWorkerForbidden(): boolean {
    try {
      return config.load().db_worker_enabled === false;
    } catch {
      return false;
    }
  }

  function chooseFile(): string {
    if (file) return file;
    const { database_name, shop_code } = config.load();
    file = databaseFile(userDataPath, database_name ?? shop_code);
    return file;
  }

  function startThread(): DatabaseThread {
    generation++;
    const startedAt = Date.now();
    log.log('[db-proxy] Запуск db-worker:', fileURLToPath(workerFile));
    const started = startDatabaseThread(chooseFile(), log, (code) => {
      if (thread !== started) return;
      thread = null;
      handleCrash(code, startedAt);
    });
    started.ready.then(
      () => log.log('[db-proxy] db-worker готов, БД инициализирована'),
      () => {}, // `getOrStartThread` reports this error.
    );
    return started;
  }

  /**
   * After a crash, the next call starts a new worker thread, which opens the database again. After too many
   * crashes in a row, the database switches to direct mode instead.
   */
  function handleCrash(code: number, startedAt: number): void {
    log.error(`[db-worker] поток завершился (code=${code})`);
    crashes = Date.now() - startedAt > CRASH_WINDOW_MS ? 1 : crashes + 1;
    if (crashes > MAX_RESPAWNS) {
      switchToDirectMode(`воркер крашнулся ${crashes} раз подряд`);
    } else {
      log.error(`[db-proxy] воркер будет перезапущен при следующем обращении (${crashes}/${MAX_RESPAWNS})`);
    }
  }

  function switchToDirectMode(reason: string): 'direct' {
    if (mode === 'direct') return mode;
    log.error('[db-proxy] БД переходит в прямой режим:', reason);
    mode = 'direct';
    const last = thread;
    thread = null;
    directDatabase = openDirectDatabase(last);
    return mode;
  }

  async function openDirectDatabase(last: DatabaseThread | null): Promise<ReturnType<typeof serveDatabase>> {
    generation++;
    const chosen = chooseFile();
    // Stop the thread first, because two threads must never write to the file at the same time.
    await last?.stop().catch(() => {});
    const database = (await import('./serve.ts')).serveDatabase(chosen);
    try {
      database.call('init', []);
    } catch (error) {
      log.error('[db-proxy] direct init error:', errorText(error));
    }
    return database;
  }

  /** Returns null if the thread could not start. The database then runs in direct mode. */
  async function getOrStartThread(): Promise<DatabaseThread | null> {
    thread ??= startThread();
    const wanted = thread;
    try {
      await wanted.ready;
      return wanted;
    } catch (error) {
      switchToDirectMode(`воркер не поднялся: ${errorText(error)}`);
      return null;
    }
  }

  async function callOperation(name: string, args: unknown[]): Promise<unknown> {
    if (chooseMode() === 'worker') {
      const ready = await getOrStartThread();
      if (ready) return ready.call(name, args);
    }
    directDatabase ??= openDirectDatabase(null);
    return (await directDatabase).call(name, args);
  }

  async function close(): Promise<unknown> {
    file = null;
    if (chooseMode() === 'direct') {
      const last = directDatabase;
      directDatabase = null;
      return (await last)?.call('close', []) ?? { success: true };
    }
    const last = thread;
    if (last) {
      try {
        await last.ready;
        await last.call('close', []);
      } catch (error) {
        log.error('[db-proxy] ошибка close в воркере:', errorText(error));
      }
      thread = null;
      await last.stop().catch(() => {});
    }
    return { success: true };
  }

  const ownMethods: Record<string, unknown> = {
    __proto__: null,
    close,
    getDbMode: async () => chooseMode(),
    getDbGeneration: () => generation,
  };

  return new Proxy(ownMethods, {
    get: (_, name) => {
      if (typeof name !== 'string' || PROMISE_METHODS.has(name)) return undefined;
      return ownMethods[name] ?? ((...args: unknown[]) => callOperation(name, args));
    },
    has: () => true,
  }) as unknown as LocalDatabase;
}
