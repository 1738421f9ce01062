import { mkdirSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { ConfigStore } from '../host.ts';
import type { SelectedCashier } from '../records/people.ts';
import { syncFolder, writeDurably, writeSynced } from './files.ts';
import type { Protection } from './protection.ts';
import { type AppConfig, defaultConfig } from './schema.ts';

interface Options {
  userDataPath: string;
  protection: Protection;
  log?: Pick<Console, 'warn' | 'error'>;
}

/** The configuration as the files hold it: the token concealed, or in the clear in files of old programs. */
type Stored = Partial<AppConfig>;

/** Marks a concealed token. */
const CONCEALED = 'protected:';

/**
 * A till without its `config.json` can't sell. So every save keeps the version before it as a backup and
 * replaces the file in one step, and every load looks for a copy that still binds the till to its shop.
 */
export function createConfigStore({ userDataPath, protection, log = console }: Options): ConfigStore {
  const path = join(userDataPath, 'config.json');
  const next = `${path}.tmp`;
  const backup = `${path}.bak`;
  let selectedCashier: SelectedCashier | null = null;
  /** The system is asked once for each token: its passing refusal must not unpair a till at work. */
  let known: { concealed: string; token: string } | null = null;

  function load(): AppConfig {
    const found = findStored();
    if (!found) return { ...defaultConfig };
    if (found.file !== path) {
      log.warn('Config восстановлен из:', basename(found.file));
      try {
        writeDurably(path, textOf({ ...defaultConfig, ...found.stored }));
      } catch {
        // The next save writes the file.
      }
    }
    return { ...defaultConfig, ...found.config };
  }

  /** The first copy that binds the till to a shop, else the first one that can be read at all. */
  function findStored(): { file: string; stored: Stored; config: Stored } | null {
    let readable: ReturnType<typeof findStored> = null;
    for (const file of [path, next, backup]) {
      const stored = readStored(file);
      if (!stored) continue;
      const found = { file, stored, config: revealed(stored) };
      if (isUsable(found.config)) {
        // The system may have refused only a moment ago; an older copy must not win by that.
        const again = readable && { ...readable, config: revealed(readable.stored) };
        return again && isUsable(again.config) ? again : found;
      }
      readable ??= found;
    }
    return readable;
  }

  function save(config: AppConfig): boolean {
    try {
      mkdirSync(userDataPath, { recursive: true });
      const current = readStored(path);
      const existing = current ?? readStored(backup);
      if (!isUsable(config) && existing && isUsable(revealed(existing))) {
        log.warn('config.save: запись неполного конфига отклонена (на диске есть валидный)');
        return false;
      }
      const text = textOf({ ...config, token: tokenToSave(config, existing) });
      if (current) keepBackup(current);
      writeSynced(next, text);
      if (!readStored(next)) {
        rmSync(next, { force: true });
        throw new Error('read-back tmp failed');
      }
      renameSync(next, path);
      syncFolder(userDataPath);
      return true;
    } catch (error) {
      log.error('Error saving config:', error);
      return false;
    }
  }

  /** A token that can't be revealed at the moment stays as it is, but only with the server and shop that gave it. */
  function tokenToSave({ token, server_url, shop_code }: AppConfig, existing: Stored | null): string {
    if (token) return token === known?.token ? known.concealed : token;
    const isSameShop = existing?.server_url === server_url && existing.shop_code === shop_code;
    return isSameShop && isConcealed(existing.token) ? existing.token : token;
  }

  function keepBackup(current: Stored): void {
    try {
      writeDurably(backup, textOf(current));
    } catch {
      // Better a save without a backup than no save.
    }
  }

  /** The copies go first: any of them left behind would bring the configuration back at the next load. */
  function clear(): boolean {
    try {
      for (const file of [`${backup}.wtmp`, `${path}.wtmp`, backup, next, path])
        rmSync(file, { force: true });
      syncFolder(userDataPath);
      return true;
    } catch (error) {
      log.error('Error clearing config:', error);
      return false;
    }
  }

  /** A token that can't be revealed here, such as one brought from another machine, counts as none. */
  function revealed(stored: Stored): Stored {
    if (!isConcealed(stored.token)) return stored;
    try {
      if (known?.concealed !== stored.token) {
        known = { concealed: stored.token, token: protection.reveal(stored.token.slice(CONCEALED.length)) };
      }
      return { ...stored, token: known.token };
    } catch {
      return { ...stored, token: '' };
    }
  }

  /** The text of a file. A token that is concealed already stays as it is, so that a copy never loses it. */
  function textOf(stored: Stored): string {
    const { token } = stored;
    const isClear = token && !isConcealed(token);
    const safe = isClear ? { ...stored, token: CONCEALED + protection.conceal(token) } : stored;
    return JSON.stringify(safe, null, 2);
  }

  return {
    load,
    save,
    clear,
    isConfigured() {
      const config = load();
      return isUsable(config) && Boolean(config.cash_register_id);
    },
    getSelectedCashier: () => selectedCashier,
    setSelectedCashier(cashier) {
      selectedCashier = cashier;
    },
  };
}

function isUsable(config: Stored): boolean {
  return Boolean(config.server_url && config.shop_code && config.token);
}

function isConcealed(token: unknown): token is string {
  return typeof token === 'string' && token.startsWith(CONCEALED);
}

/** Null for a file that is missing, torn or no record: it then counts as absent. */
function readStored(path: string): Stored | null {
  try {
    const value: unknown = JSON.parse(readFileSync(path, 'utf8'));
    return typeof value === 'object' ? value : null;
  } catch {
    return null;
  }
}
