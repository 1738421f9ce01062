import fs, {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { systemProtection } from './protection.ts';
import { type AppConfig, defaultConfig } from './schema.ts';
import { createConfigStore } from './store.ts';
import { surviveKills } from './survival.ts';

const TOKEN = 'shop-token-Қазына';
const paired = { server_url: 'https://shop.example', shop_code: 'K-1', token: TOKEN, cash_register_id: 7 };

let folder: string;
const log = { warn: vi.fn(), error: vi.fn() };

beforeEach(() => {
  folder = join(mkdtempSync(join(tmpdir(), 'till-config-')), 'data');
});
afterEach(() => {
  rmSync(join(folder, '..'), { recursive: true });
  vi.resetAllMocks();
});

async function openStore() {
  return createConfigStore({ userDataPath: folder, protection: await systemProtection(folder), log });
}

/** Puts a file of an older program there: its token stands in the clear. */
function put(name: string, content: object | string) {
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, name), typeof content === 'string' ? content : JSON.stringify(content));
}

function read(name: string): string {
  return readFileSync(join(folder, name), 'utf8');
}

function snapshot(): Record<string, string> {
  return Object.fromEntries(readdirSync(folder).map((name) => [name, read(name)]));
}

test('a new machine starts with the defaults and writes nothing by reading them', async () => {
  const store = await openStore();
  expect(store.load()).toEqual(defaultConfig);
  expect(store.isConfigured()).toBe(false);
  expect(existsSync(folder)).toBe(false);
  expect(store.save({ ...store.load(), scanner_mode: 'serial' })).toBe(true);
  expect(store.load().scanner_mode).toBe('serial');
});

test('keys without a default survive the saves of others; a register makes the till configured', async () => {
  const store = await openStore();
  store.save({ ...defaultConfig, ...paired, cash_register_id: null, escpos_settings: { width: 80 } });
  expect(store.isConfigured()).toBe(false);
  store.save({ ...store.load(), cash_register_id: 7 });
  expect((await openStore()).load()).toEqual({ ...defaultConfig, ...paired, escpos_settings: { width: 80 } });
  expect(store.isConfigured()).toBe(true);
});

describe('a damaged or poorer config.json gives way to a copy', () => {
  const from = (name: string) => ({ ...paired, cash_register_name: name });
  test.each<[string, Record<string, object | string>, string]>([
    ['empty file, usable backup', { 'config.json': '', 'config.json.bak': from('bak') }, 'bak'],
    [
      'no token, usable backup',
      { 'config.json': { ...from('main'), token: '' }, 'config.json.bak': from('bak') },
      'bak',
    ],
    [
      'torn file, both copies',
      { 'config.json': '{"a', 'config.json.tmp': from('tmp'), 'config.json.bak': from('bak') },
      'tmp',
    ],
    [
      'torn copy',
      { 'config.json': 'null', 'config.json.tmp': '{"server_url"', 'config.json.bak': from('bak') },
      'bak',
    ],
    ['nothing usable', { 'config.json': '7', 'config.json.bak': { cash_register_name: 'bak' } }, 'bak'],
  ])('%s', async (_, files, winner) => {
    for (const [name, content] of Object.entries(files)) put(name, content);
    const config = (await openStore()).load();
    expect(config.cash_register_name).toBe(winner);
    expect(log.warn).toHaveBeenCalledWith('Config восстановлен из:', `config.json.${winner}`);

    for (const name of ['config.json.tmp', 'config.json.bak']) rmSync(join(folder, name), { force: true });
    log.warn.mockClear();
    expect((await openStore()).load()).toEqual(config);
    expect(log.warn).not.toHaveBeenCalled();
  });
});

test('an incomplete configuration never replaces a usable one', async () => {
  const store = await openStore();
  store.save({ ...defaultConfig, ...paired });
  store.save({ ...defaultConfig, ...paired, fullscreen: false });
  const before = snapshot();
  expect(store.save({ ...store.load(), server_url: '' })).toBe(false);
  expect(log.warn).toHaveBeenCalledWith(
    'config.save: запись неполного конфига отклонена (на диске есть валидный)',
  );
  expect(snapshot()).toEqual(before);

  rmSync(join(folder, 'config.json'));
  expect(store.save(defaultConfig)).toBe(false);
});

test('a damaged config.json does not replace the backup, and a failed save leaves everything usable', async () => {
  const store = await openStore();
  store.save({ ...defaultConfig, ...paired, cash_register_name: 'first' });
  store.save({ ...defaultConfig, ...paired, cash_register_name: 'second' });
  put('config.json', '{"server_url": "ht');
  store.save({ ...defaultConfig, ...paired, cash_register_name: 'third' });
  expect(JSON.parse(read('config.json.bak')).cash_register_name).toBe('first');

  mkdirSync(join(folder, 'config.json.tmp'));
  expect(store.save({ ...defaultConfig, ...paired, cash_register_name: 'fourth' })).toBe(false);
  expect(log.error).toHaveBeenCalledWith('Error saving config:', expect.any(Error));
  expect(store.load().cash_register_name).toBe('third');
});

describe('the token', () => {
  const saveTwice = async (config: AppConfig) => {
    const store = await openStore();
    store.save(config);
    store.save(config);
    return store;
  };

  test('stands in no file in the clear, not even in the copy of an old file', async () => {
    put('config.json', { ...defaultConfig, ...paired });
    const store = await openStore();
    expect(store.load().token).toBe(TOKEN);
    store.save({ ...store.load(), fullscreen: false });
    expect(readdirSync(folder)).toContain('config.json.bak');
    expect(Object.values(snapshot()).join()).not.toContain('shop-token');
    put('config.json', '');
    expect(store.load()).toEqual({ ...defaultConfig, ...paired });
  });

  test.skipIf(process.platform === 'win32')('has a key that only the user can read', async () => {
    await saveTwice({ ...defaultConfig, ...paired });
    expect(statSync(join(folder, 'token.key')).mode & 0o777).toBe(0o600);
  });

  /** A store whose system refuses the next so many times. */
  async function withRefusals(count: number) {
    const system = await systemProtection(folder);
    const refusals = { count };
    const ask = (method: 'conceal' | 'reveal') => (text: string) => {
      if (refusals.count-- > 0) throw new Error('The system is busy');
      return system[method](text);
    };
    const protection = { conceal: ask('conceal'), reveal: ask('reveal') };
    return { refusals, store: createConfigStore({ userDataPath: folder, protection, log }) };
  }

  test.each([
    ['the same shop keeps it', {}, TOKEN],
    ['another server does not get it', { server_url: 'https://other.example' }, ''],
  ])('while the system refuses to reveal it, a save for %s', async (_, change, token) => {
    await saveTwice({ ...defaultConfig, ...paired });
    const { store } = await withRefusals(Infinity);
    for (const scanner_port of ['COM1', 'COM2']) {
      expect(store.save({ ...store.load(), ...change, scanner_port })).toBe(true);
    }
    expect((await openStore()).load()).toMatchObject({ token, scanner_port: 'COM2' });
  });

  test('a refusal brings back no older copy, and later ones do not reach a till at work', async () => {
    const before = await saveTwice({ ...defaultConfig, ...paired, token: 'old' });
    before.save({ ...defaultConfig, ...paired });
    const { store, refusals } = await withRefusals(1);
    expect(store.load().token).toBe(TOKEN);
    refusals.count = Infinity;
    expect(store.save({ ...store.load(), fullscreen: false })).toBe(true);
    expect(store.load()).toMatchObject({ token: TOKEN, fullscreen: false });
  });

  test('counts as empty where it can not be revealed; the other settings stay and pairing works again', async () => {
    await saveTwice({ ...defaultConfig, ...paired, cash_register_name: 'Касса 1' });
    rmSync(join(folder, 'token.key'), { force: true });
    // Windows keeps the key itself.
    for (const name of ['config.json', 'config.json.bak']) {
      writeFileSync(join(folder, name), read(name).replace(/protected:.{40}/, 'protected:'));
    }
    const store = await openStore();
    expect(store.load()).toMatchObject({ token: '', cash_register_name: 'Касса 1' });
    expect(store.isConfigured()).toBe(false);
    expect(store.save({ ...store.load(), token: 'new' })).toBe(true);
    expect(store.load().token).toBe('new');
  });
});

test('a reset stays a reset, and says so when it could not be done', async () => {
  const store = await openStore();
  for (const name of ['.tmp', '.bak', '.wtmp', '.bak.wtmp']) put(`config.json${name}`, paired);
  store.save({ ...defaultConfig, ...paired });
  expect(store.clear()).toBe(true);
  expect(store.load()).toEqual(defaultConfig);
  expect(Object.keys(snapshot()).filter((name) => name !== 'token.key')).toEqual([]);

  store.save({ ...defaultConfig, ...paired });
  mkdirSync(join(folder, 'config.json.bak'));
  expect(store.clear()).toBe(false);
  expect(store.isConfigured()).toBe(true);
});

test('no file takes the place of another before the disk has it: a power cut would leave it empty', async () => {
  const store = await openStore();
  store.save({ ...store.load(), ...paired });
  const steps: string[] = [];
  for (const name of ['fsyncSync', 'renameSync'] as const) {
    const real = fs[name] as (...args: unknown[]) => void;
    vi.spyOn(fs, name).mockImplementation((...args: unknown[]) => {
      steps.push(name);
      real(...args);
    });
  }
  syncBuiltinESMExports();
  store.save({ ...store.load(), scanner_mode: 'serial' });
  vi.restoreAllMocks();
  syncBuiltinESMExports();
  const before = steps.flatMap((name, at) => (name === 'renameSync' ? [steps[at - 1]] : []));
  expect(before).toEqual(['fsyncSync', 'fsyncSync']);
});

test('killed at any moment of a save, the next start finds that save or the one before', async () => {
  expect(await surviveKills(100)).toContain('survived');
}, 120_000);
