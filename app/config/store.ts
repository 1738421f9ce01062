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

/** The configuration as it is in a file. The token is encrypted, or plain text in files of old versions. */
type StoredConfig = Partial<AppConfig>;

/** An encrypted token begins with this text. */
const CONCEALED_PREFIX = 'protected:';

/**
 * Without `config.json` the till does not know its shop and can't sell. So each save keeps the old version as
 * `config.json.bak`, writes the new one as `config.json.tmp`, and then renames it. Each load takes the first
 * of the three files that has a server, a shop and a token, and repairs `config.json` with it.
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
  /** The last decrypted token. A working till must stay paired if the system later refuses to decrypt it. */
  let revealedToken: { concealed: string; token: string } | null = null;

  function load(): AppConfig {
    const found = findBestStoredConfig();
    if (!found) return { ...defaultConfig };
    if (found.file !== configPath) {
      log.warn('Config восстановлен из:', basename(found.file));
      try {
        writeFileAtomically(configPath, toFileText({ ...defaultConfig, ...found.stored }));
      } catch {
        // The next save repairs the file.
      }
    }
    return { ...defaultConfig, ...found.config };
  }

  /** Returns the first file with a server, a shop and a token, otherwise the first readable file. */
  function findBestStoredConfig(): { file: string; stored: StoredConfig; config: StoredConfig } | null {
    let readable: ReturnType<typeof findBestStoredConfig> = null;
    for (const file of [configPath, temporaryPath, backupPath]) {
      const stored = readStoredConfig(file);
      if (!stored) continue;
      const found = { file, stored, config: withRevealedToken(stored) };
      if (isUsable(found.config)) {
        // The `readable` file is newer. It may lack its token only because the system refused to decrypt it a
        // moment ago. So try to decrypt it once more before the older file is used.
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

  /**
   * If `token` is empty because the system can't decrypt it at the moment, keeps the encrypted token of the
   * file. But another server or another shop must not get this token.
   */
  function tokenToSave({ token, server_url, shop_code }: AppConfig, existing: StoredConfig | null): string {
    if (token) return token === revealedToken?.token ? revealedToken.concealed : token;
    const isSameShop = existing?.server_url === server_url && existing.shop_code === shop_code;
    return isSameShop && isConcealed(existing.token) ? existing.token : token;
  }

  function keepBackup(current: StoredConfig): void {
    try {
      writeFileAtomically(backupPath, toFileText(current));
    } catch {
      // A save without a backup is better than no save.
    }
  }

  /**
   * Deletes the copies, too, because the next load would restore the settings from them. `config.json` is
   * deleted last: if a copy can't be deleted, the current settings stay.
   */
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

  /** Decrypts the token. If this fails, for example on another machine, the token becomes an empty text. */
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

  /**
   * Returns the text for a file, with an encrypted token. A token that is already encrypted stays as it is,
   * so that a copy never loses it.
   */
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

/** Null if the file is missing, incomplete or has other content. */
function readStoredConfig(path: string): StoredConfig | null {
  try {
    const value: unknown = JSON.parse(readFileSync(path, 'utf8'));
    return typeof value === 'object' ? value : null;
  } catch {
    return null;
  }
}
