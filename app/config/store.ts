import { mkdirSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { ConfigStore } from '../host.ts';
import type { SelectedCashier } from '../records/people.ts';
import { flushFolder, writeAndFlush, writeFileAtomically } from './durable-files.ts';
import type { Protection } from './protection.ts';
import { type AppConfig, defaultConfig } from './schema.ts';

interface ConfigStoreOptions {
  userDataPath: string;
  protection: Protection;
  log?: Pick<Console, 'warn' | 'error'>;
}

/** The configuration as the files hold it: the token concealed, or in the clear in files of old programs. */
type StoredConfig = Partial<AppConfig>;

/** Marks a concealed token. */
const CONCEALED_PREFIX = 'protected:';

/**
 * A till without its `config.json` can't sell. So every save keeps the version before it as a backup and
 * replaces the file in one step, and every load looks for a copy that still binds the till to its shop.
 */
export function createConfigStore({
  userDataPath,
  protection,
  log = console,
}: ConfigStoreOptions): ConfigStore {
  const configPath = join(userDataPath, 'config.json');
  const temporaryPath = `${configPath}.tmp`;
  const backupPath = `${configPath}.bak`;
  let selectedCashier: SelectedCashier | null = null;
  /** The system is asked once for each token: its passing refusal must not unpair a till at work. */
  let revealedToken: { concealed: string; token: string } | null = null;

  function load(): AppConfig {
    const found = findBestStoredConfig();
    if (!found) return { ...defaultConfig };
    if (found.file !== configPath) {
      log.warn('Config восстановлен из:', basename(found.file));
      try {
        writeFileAtomically(configPath, toFileText({ ...defaultConfig, ...found.stored }));
      } catch {
        // The next save writes the file.
      }
    }
    return { ...defaultConfig, ...found.config };
  }

  /** The first copy that binds the till to a shop, else the first one that can be read at all. */
  function findBestStoredConfig(): { file: string; stored: StoredConfig; config: StoredConfig } | null {
    let readable: ReturnType<typeof findBestStoredConfig> = null;
    for (const file of [configPath, temporaryPath, backupPath]) {
      const stored = readStoredConfig(file);
      if (!stored) continue;
      const found = { file, stored, config: withRevealedToken(stored) };
      if (isUsable(found.config)) {
        // The system may have refused only a moment ago; an older copy must not win by that.
        const retried = readable && { ...readable, config: withRevealedToken(readable.stored) };
        return retried && isUsable(retried.config) ? retried : found;
      }
      readable ??= found;
    }
    return readable;
  }

  function save(config: AppConfig): boolean {
    try {
      mkdirSync(userDataPath, { recursive: true });
      const current = readStoredConfig(configPath);
      const existing = current ?? readStoredConfig(backupPath);
      if (!isUsable(config) && existing && isUsable(withRevealedToken(existing))) {
        log.warn('config.save: запись неполного конфига отклонена (на диске есть валидный)');
        return false;
      }
      const text = toFileText({ ...config, token: tokenToSave(config, existing) });
      if (current) keepBackup(current);
      writeAndFlush(temporaryPath, text);
      if (!readStoredConfig(temporaryPath)) {
        rmSync(temporaryPath, { force: true });
        throw new Error('read-back tmp failed');
      }
      renameSync(temporaryPath, configPath);
      flushFolder(userDataPath);
      return true;
    } catch (error) {
      log.error('Error saving config:', error);
      return false;
    }
  }

  /** A token that can't be revealed at the moment stays as it is, but only with the server and shop that gave it. */
  function tokenToSave({ token, server_url, shop_code }: AppConfig, existing: StoredConfig | null): string {
    if (token) return token === revealedToken?.token ? revealedToken.concealed : token;
    const isSameShop = existing?.server_url === server_url && existing.shop_code === shop_code;
    return isSameShop && isConcealed(existing.token) ? existing.token : token;
  }

  function keepBackup(current: StoredConfig): void {
    try {
      writeFileAtomically(backupPath, toFileText(current));
    } catch {
      // Better a save without a backup than no save.
    }
  }

  /** The copies go first: any of them left behind would bring the configuration back at the next load. */
  function clear(): boolean {
    try {
      for (const file of [`${backupPath}.wtmp`, `${configPath}.wtmp`, backupPath, temporaryPath, configPath])
        rmSync(file, { force: true });
      flushFolder(userDataPath);
      return true;
    } catch (error) {
      log.error('Error clearing config:', error);
      return false;
    }
  }

  /** A token that can't be revealed here, such as one brought from another machine, counts as none. */
  function withRevealedToken(stored: StoredConfig): StoredConfig {
    if (!isConcealed(stored.token)) return stored;
    try {
      if (revealedToken?.concealed !== stored.token) {
        revealedToken = {
          concealed: stored.token,
          token: protection.reveal(stored.token.slice(CONCEALED_PREFIX.length)),
        };
      }
      return { ...stored, token: revealedToken.token };
    } catch {
      return { ...stored, token: '' };
    }
  }

  /** The text of a file. A token that is concealed already stays as it is, so that a copy never loses it. */
  function toFileText(stored: StoredConfig): string {
    const { token } = stored;
    const isClear = token && !isConcealed(token);
    const safe = isClear ? { ...stored, token: CONCEALED_PREFIX + protection.conceal(token) } : stored;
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

function isUsable(config: StoredConfig): boolean {
  return Boolean(config.server_url && config.shop_code && config.token);
}

function isConcealed(token: unknown): token is string {
  return typeof token === 'string' && token.startsWith(CONCEALED_PREFIX);
}

/** Null for a file that is missing, torn or no record: it then counts as absent. */
function readStoredConfig(path: string): StoredConfig | null {
  try {
    const value: unknown = JSON.parse(readFileSync(path, 'utf8'));
    return typeof value === 'object' ? value : null;
  } catch {
    return null;
  }
}
