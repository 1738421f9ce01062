import type { ConfigStore } from '../host.ts';
import type { LocalDatabase } from './database.ts';

/** The local database in a worker thread, or on the host's own event loop when there can't be one. */
export function createDatabase(_outside: {
  userDataPath: string;
  config: Pick<ConfigStore, 'load'>;
  log?: Pick<Console, 'log' | 'error'>;
}): LocalDatabase {
  throw new Error('not built');
}
