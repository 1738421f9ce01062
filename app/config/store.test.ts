/*
 * Tests the config store with real files in a temporary folder and with the protection of the
 * system that runs the tests. Tests plant or save files, then load them, often through a second
 * store that stands for a restart of the till. Besides `config.json` they watch its copies `.bak`
 * and `.tmp` and the key file of the token. The hooks give each test a folder of its own and reset
 * the shared `log`. The last two tests look at the order of disk calls and at a process killed
 * while it saves.
 */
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
import { checkSavesSurviveKills } from './kill-check.ts';
import { systemProtection } from './protection.ts';
import { type AppConfig, defaultConfig } from './schema.ts';
import { createConfigStore } from './store.ts';

const TOKEN = 'shop-token-Қазына';
const pairedConfig = {
  server_url: 'https://shop.example',
  shop_code: 'K-1',
  token: TOKEN,
  cash_register_id: 7,
};

let folder: string;
const log = { warn: vi.fn(), error: vi.fn() };

beforeEach(() => {
  // `data` itself does not exist yet, so a test can see whether the store creates it. The cleanup
  // therefore removes the parent folder, the one that `mkdtempSync` made.
  folder = join(mkdtempSync(join(tmpdir(), 'till-config-')), 'data');
});
afterEach(() => {
  rmSync(join(folder, '..'), { recursive: true });
  vi.resetAllMocks();
});

/**
 * Each call makes a new store for the same folder. What it loads must come from the files, not
 * from the memory of an earlier store.
 */
async function openConfigStore() {
  return createConfigStore({ userDataPath: folder, protection: await systemProtection(folder), log });
}

/** Writes a file as an older version of the program did, with the token as plain text. */
function writeInFolder(name: string, content: object | string) {
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, name), typeof content === 'string' ? content : JSON.stringify(content));
}

function readFromFolder(name: string): string {
  return readFileSync(join(folder, name), 'utf8');
}

function readAllFiles(): Record<string, string> {
  return Object.fromEntries(readdirSync(folder).map((name) => [name, readFromFolder(name)]));
}

test('a new till starts with the default settings, and reading them writes no file', async () => {
  const store = await openConfigStore();
  expect(store.load()).toEqual(defaultConfig);
  expect(store.isConfigured()).toBe(false);
  expect(existsSync(folder)).toBe(false);
  expect(store.save({ ...store.load(), scanner_mode: 'serial' })).toBe(true);
  expect(store.load().scanner_mode).toBe('serial');
});

test('a save keeps settings without a default, and a till with a register counts as configured', async () => {
  const store = await openConfigStore();
  // Server, shop code and token are all set here. The missing register alone keeps the till from
  // counting as configured.
  store.save({ ...defaultConfig, ...pairedConfig, cash_register_id: null, escpos_settings: { width: 80 } });
  expect(store.isConfigured()).toBe(false);
  store.save({ ...store.load(), cash_register_id: 7 });
  expect((await openConfigStore()).load()).toEqual({
    ...defaultConfig,
    ...pairedConfig,
    escpos_settings: { width: 80 },
  });
  expect(store.isConfigured()).toBe(true);
});

describe('a damaged or incomplete config.json is restored from a copy', () => {
  const pairedConfigNamed = (name: string) => ({ ...pairedConfig, cash_register_name: name });
  // The third value is both the register name inside the expected copy and the ending of its file
  // name, so one word checks the settings and the warning. `null` and `7` are valid JSON but no
  // configuration. In the last case the backup has no token either, yet it is still better than a
  // bare number.
  test.each<[string, Record<string, object | string>, string]>([
    ['empty file, usable backup', { 'config.json': '', 'config.json.bak': pairedConfigNamed('bak') }, 'bak'],
    [
      'no token, usable backup',
      {
        'config.json': { ...pairedConfigNamed('main'), token: '' },
        'config.json.bak': pairedConfigNamed('bak'),
      },
      'bak',
    ],
    [
      'torn file, both copies',
      {
        'config.json': '{"a',
        'config.json.tmp': pairedConfigNamed('tmp'),
        'config.json.bak': pairedConfigNamed('bak'),
      },
      'tmp',
    ],
    [
      'torn copy',
      {
        'config.json': 'null',
        'config.json.tmp': '{"server_url"',
        'config.json.bak': pairedConfigNamed('bak'),
      },
      'bak',
    ],
    ['nothing usable', { 'config.json': '7', 'config.json.bak': { cash_register_name: 'bak' } }, 'bak'],
  ])('%s', async (_, files, winner) => {
    for (const [name, content] of Object.entries(files)) writeInFolder(name, content);
    const config = (await openConfigStore()).load();
    expect(config.cash_register_name).toBe(winner);
    expect(log.warn).toHaveBeenCalledWith('Config восстановлен из:', `config.json.${winner}`);

    // Without the copies, a new store can find the settings only in `config.json`. The same result
    // without a warning shows that the first load also wrote the restored settings back.
    for (const name of ['config.json.tmp', 'config.json.bak']) rmSync(join(folder, name), { force: true });
    log.warn.mockClear();
    expect((await openConfigStore()).load()).toEqual(config);
    expect(log.warn).not.toHaveBeenCalled();
  });
});

test('an incomplete configuration never replaces a usable one', async () => {
  const store = await openConfigStore();
  store.save({ ...defaultConfig, ...pairedConfig });
  // The second save creates the backup, so the comparison below covers both files.
  store.save({ ...defaultConfig, ...pairedConfig, fullscreen: false });
  const filesBefore = readAllFiles();
  expect(store.save({ ...store.load(), server_url: '' })).toBe(false);
  expect(log.warn).toHaveBeenCalledWith(
    'config.save: запись неполного конфига отклонена (на диске есть валидный)',
  );
  expect(readAllFiles()).toEqual(filesBefore);

  // Now only the backup is left. It still counts as a usable configuration that the default
  // settings must not replace.
  rmSync(join(folder, 'config.json'));
  expect(store.save(defaultConfig)).toBe(false);
});

test('a damaged config.json does not replace the backup, and a failed save changes no settings', async () => {
  const store = await openConfigStore();
  store.save({ ...defaultConfig, ...pairedConfig, cash_register_name: 'first' });
  store.save({ ...defaultConfig, ...pairedConfig, cash_register_name: 'second' });
  writeInFolder('config.json', '{"server_url": "ht');
  store.save({ ...defaultConfig, ...pairedConfig, cash_register_name: 'third' });
  // The second save put `first` into the backup. The third found a torn `config.json` and did not
  // copy it, so `first` is still there.
  expect(JSON.parse(readFromFolder('config.json.bak')).cash_register_name).toBe('first');

  // A folder with this name makes the next save fail on any system, without a mock.
  mkdirSync(join(folder, 'config.json.tmp'));
  expect(store.save({ ...defaultConfig, ...pairedConfig, cash_register_name: 'fourth' })).toBe(false);
  expect(log.error).toHaveBeenCalledWith('Error saving config:', expect.any(Error));
  expect(store.load().cash_register_name).toBe('third');
});

describe('the token', () => {
  // After two saves `config.json` and its backup hold the same settings, so a test knows what
  // either file contains.
  const saveTwice = async (config: AppConfig) => {
    const store = await openConfigStore();
    store.save(config);
    store.save(config);
    return store;
  };

  test('no file has the token as plain text, not even the copy of an old file', async () => {
    writeInFolder('config.json', { ...defaultConfig, ...pairedConfig });
    const store = await openConfigStore();
    expect(store.load().token).toBe(TOKEN);
    // This save turns the old file, with its plain token, into the backup. The search uses only
    // the ASCII start of the token, and it covers every file in the folder.
    store.save({ ...store.load(), fullscreen: false });
    expect(readdirSync(folder)).toContain('config.json.bak');
    expect(Object.values(readAllFiles()).join()).not.toContain('shop-token');
    // With `config.json` empty, the settings must come from the backup. So its token is not just
    // hidden but can still be decrypted.
    writeInFolder('config.json', '');
    expect(store.load()).toEqual({ ...defaultConfig, ...pairedConfig });
  });

  test.skipIf(process.platform === 'win32')('only the user can read the key of the token', async () => {
    await saveTwice({ ...defaultConfig, ...pairedConfig });
    expect(statSync(join(folder, 'token.key')).mode & 0o777).toBe(0o600);
  });

  /** A config store for which the system refuses the next `count` calls to encrypt or decrypt a token. */
  async function createBusyStore(count: number) {
    const system = await systemProtection(folder);
    const refusals = { count };
    const refuseOrRun = (method: 'conceal' | 'reveal') => (text: string) => {
      // Both methods use up the same counter: with a count of 1 the first call throws and the
      // second runs. `Infinity` never runs out. The counter sits in an object so that a test can
      // raise it later.
      if (refusals.count-- > 0) throw new Error('The system is busy');
      return system[method](text);
    };
    const protection = { conceal: refuseOrRun('conceal'), reveal: refuseOrRun('reveal') };
    return { refusals, store: createConfigStore({ userDataPath: folder, protection, log }) };
  }

  test.each([
    ['the same shop keeps it', {}, TOKEN],
    ['another server does not get it', { server_url: 'https://other.example' }, ''],
  ])('while the system refuses to decrypt the token, a save for %s', async (_, change, token) => {
    await saveTwice({ ...defaultConfig, ...pairedConfig });
    const { store } = await createBusyStore(Infinity);
    // The second round starts from the file that the first one wrote. A token that can't be
    // decrypted at the moment must therefore survive being carried over more than once.
    for (const scanner_port of ['COM1', 'COM2']) {
      expect(store.save({ ...store.load(), ...change, scanner_port })).toBe(true);
    }
    // A store with the working protection shows what is really in the file: the old token for the
    // same shop, an empty one for the other server.
    expect((await openConfigStore()).load()).toMatchObject({ token, scanner_port: 'COM2' });
  });

  test('when the system refuses to decrypt the token, the till takes no older copy and stays paired', async () => {
    const earlierStore = await saveTwice({ ...defaultConfig, ...pairedConfig, token: 'old' });
    // Now `config.json` has the current token and the backup has `old`. A store that took the
    // refusal for a damaged file would fall back to the backup and load `old`.
    earlierStore.save({ ...defaultConfig, ...pairedConfig });
    const { store, refusals } = await createBusyStore(1);
    expect(store.load().token).toBe(TOKEN);
    // From here on each call to the protection throws. The token can still be loaded only because
    // the store remembers it from the load above.
    refusals.count = Infinity;
    expect(store.save({ ...store.load(), fullscreen: false })).toBe(true);
    expect(store.load()).toMatchObject({ token: TOKEN, fullscreen: false });
  });

  test('a token that can not be decrypted counts as empty, and the till can be paired again', async () => {
    await saveTwice({ ...defaultConfig, ...pairedConfig, cash_register_name: 'Касса 1' });
    rmSync(join(folder, 'token.key'), { force: true });
    // On Windows there is no key file to delete, so damage the encrypted token.
    for (const name of ['config.json', 'config.json.bak']) {
      writeFileSync(join(folder, name), readFromFolder(name).replace(/protected:.{40}/, 'protected:'));
    }
    const store = await openConfigStore();
    expect(store.load()).toMatchObject({ token: '', cash_register_name: 'Касса 1' });
    expect(store.isConfigured()).toBe(false);
    // Where a key file is used, `conceal` creates a new key because the old one is gone.
    expect(store.save({ ...store.load(), token: 'new' })).toBe(true);
    expect(store.load().token).toBe('new');
  });
});

test('after a reset no copy brings the settings back, and a failed reset is reported', async () => {
  const store = await openConfigStore();
  // The two names with `.wtmp` are those that `writeFileAtomically` uses while it writes. A kill
  // can leave such files behind, and they hold a whole configuration.
  for (const name of ['.tmp', '.bak', '.wtmp', '.bak.wtmp'])
    writeInFolder(`config.json${name}`, pairedConfig);
  store.save({ ...defaultConfig, ...pairedConfig });
  expect(store.clear()).toBe(true);
  expect(store.load()).toEqual(defaultConfig);
  expect(Object.keys(readAllFiles()).filter((name) => name !== 'token.key')).toEqual([]);

  store.save({ ...defaultConfig, ...pairedConfig });
  // This works only because a single save after the reset makes no backup: `mkdirSync` throws if
  // the name is taken. The folder then stands in the way of the reset, which must report this and
  // leave the till paired.
  mkdirSync(join(folder, 'config.json.bak'));
  expect(store.clear()).toBe(false);
  expect(store.isConfigured()).toBe(true);
});

test('a new file replaces the old one only after it is on the disk', async () => {
  const store = await openConfigStore();
  store.save({ ...store.load(), ...pairedConfig });
  const diskCalls: string[] = [];
  for (const name of ['fsyncSync', 'renameSync'] as const) {
    const real = fs[name] as (...args: unknown[]) => void;
    vi.spyOn(fs, name).mockImplementation((...args: unknown[]) => {
      diskCalls.push(name);
      real(...args);
    });
  }
  // The spies replace functions on the `fs` object, but `durable-files.ts` imports them by name.
  // This call passes the change on to those imports. The second call, after the restore, gives
  // them the real functions back.
  syncBuiltinESMExports();
  store.save({ ...store.load(), scanner_mode: 'serial' });
  vi.restoreAllMocks();
  syncBuiltinESMExports();
  // Takes the call just before each rename. The save renames two files, and the text of each must
  // be flushed first, or a power cut could leave the new name on an empty file.
  const callsBeforeRename = diskCalls.flatMap((name, at) =>
    name === 'renameSync' ? [diskCalls[at - 1]] : [],
  );
  expect(callsBeforeRename).toEqual(['fsyncSync', 'fsyncSync']);
});

test('when the till is killed during a save, the next start finds this save or the one before', async () => {
  // The check throws if a restart finds any other save, for example 4 or 7 after save 5 was
  // reported; 5 and 6 are both fine. The long time limit is there because each kill needs a new
  // process.
  expect(await checkSavesSurviveKills(100)).toContain('survived');
}, 120_000);
