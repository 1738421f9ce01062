/*
 * Tests the way of an installer from the check through the download to its opening, with a local
 * HTTPS channel in place of the download servers. `setUpInstaller` publishes a manifest, runs the
 * check and returns a `download` function for the offered build. The tests then change what the
 * channel serves or where its line breaks, and look at the answers, the files in the folder and
 * the requests that were made. The check has to come first, because a download is refused if it
 * does not match an offered build.
 */
import { randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import tls from 'node:tls';
import { afterEach, expect, test, vi } from 'vitest';
import type { Shell } from '../shell/shell.ts';
import { NO_UPDATE_INFO, updateBases } from './channel.ts';
import { DAMAGED_FILE_TEXT } from './files.ts';
import { installerHandlers } from './installer.ts';
import { cleanupOldInstallers, installerFileNameFromUrl } from './installer-files.ts';
import { openFile } from './open-file.ts';
import { setUpChannel } from './test-channel.ts';
import { compareVersions } from './versions.ts';

const NAME = 'Torvel-Cashier-3.1.10-x64.exe';
/**
 * Random bytes make sure that a part which is missing, repeated or in the wrong place changes the
 * digest.
 */
const content = randomBytes(300_000);

// Runs after a failed test too, so that a stopped clock can't block the timeouts of the next one.
afterEach(() => void vi.useRealTimers());

/**
 * `more` is spread last into the manifest, so a test can replace the version or the digest, or add
 * builds for other processors.
 */
async function setUpInstaller({ arch = 'x64', more = {} } = {}) {
  const channelSetUp = await setUpChannel();
  const { host, channel, folder, publish } = channelSetUp;
  const build = channel.offer(NAME, content);
  publish('latest.json', { version: '3.1.10', changelog: 'Новое', ...build, ...more });
  // The first server answers with a page of the internet provider.
  channel.files.set('stub/latest.json', '<html>Пополните счёт</html>');
  // An empty text from `open` means success; any other text is the error.
  const [open, quit] = [vi.fn(async (_path: string) => ''), vi.fn()];
  host.shell = { quit } as Partial<Shell> as Shell;
  // The provider's page yields no `version`, so the check has to go on to the second base. Every
  // test that uses this set-up depends on that.
  const bases = [`${channel.base}/stub`, channel.base];
  const ask = installerHandlers(host, { bases, downloads: folder, arch, open });
  const check = await ask['check-for-updates']();
  const path = join(folder, NAME);
  const download = async () => ask['download-update'](build.url, build.size, build.sha256);
  return { ...channelSetUp, ask, build, check, path, partial: `${path}.partial`, download, open, quit };
}

// The parts are compared as numbers. As texts, 3.1.10 would come before 3.1.9, and the update
// would not be offered.
test.each([
  ['3.1.10', '3.1.9', 1],
  ['3.1', '3.1.0', 0],
  ['3.1.4-beta', '3.1.1', -1],
])('comparing version %s with %s gives %i', (a, b, order) => expect(compareVersions(a, b)).toBe(order));

test("the check skips a provider's page, and offers the build for this processor", async () => {
  const builds = { ia32: { url: 'https://x.example/Torvel-32.exe', size: 5, sha256: 'AB' } };
  const small = await setUpInstaller({ arch: 'ia32', more: { builds } });
  expect(small.check).toMatchObject({ hasUpdate: true, arch: 'ia32', downloadUrl: builds.ia32.url, size: 5 });
  // `builds` has no entry for this processor, so the build at the top level of the manifest is
  // offered, and `arch` says x64.
  const other = await setUpInstaller({ arch: 'riscv64', more: { builds } });
  expect(other.check).toMatchObject({ arch: 'x64', downloadUrl: other.build.url, alreadyDownloaded: false });
  expect(await other.ask['auto-check-updates']()).toEqual({ hasUpdate: true, latestVersion: '3.1.10' });
  expect(other.pushed('update-available')).toEqual([{ latestVersion: '3.1.10', changelog: 'Новое' }]);
});

test('no update is offered without a digest, without a later version or by an untrusted server', async () => {
  // `verifyInstallerFile` refuses a file without a digest, so such an update could never be
  // completed. The check reports an error although the version is later.
  expect((await setUpInstaller({ more: { sha256: '' } })).check).toEqual({ error: NO_UPDATE_INFO });
  const same = await setUpInstaller({ more: { version: '3.1.4' } });
  expect(same.check.hasUpdate).toBe(false);
  // The address, size and digest are right, but the check found nothing newer, so there is no
  // offered build to download.
  expect(await same.download()).toEqual({ success: false, error: NO_UPDATE_INFO });

  const { channel, host, folder, open } = await setUpChannel().then((setUp) => ({
    ...setUp,
    open: vi.fn(),
  }));
  channel.files.set('latest.json', JSON.stringify({ version: '9.0.0', ...channel.offer(NAME, content) }));
  // This replaces the whole list of trusted certificates. The second channel has another
  // certificate, so its connection fails, and `fetchUpdateManifest` treats it like a server that
  // is down. Version 9.0.0 is never seen.
  tls.setDefaultCACertificates([same.channel.certificate]);
  const ask = installerHandlers(host, { bases: [channel.base], downloads: folder, arch: 'x64', open });
  expect(await ask['check-for-updates']()).toEqual({ error: NO_UPDATE_INFO });
  expect(await ask['auto-check-updates']()).toEqual({ hasUpdate: false });
  expect(updateBases({ TORVEL_UPDATE_BASES: 'http://a/x https://b/x' })).toEqual(['https://b/x']);
});

test('two requests share one download, and a complete file is not downloaded again', async () => {
  const { download, downloadRequests, path, pushed, ask } = await setUpInstaller();
  const done = { success: true, path };
  // Both calls start before either has ended. Without sharing, they would write to the same
  // `.partial` file at once.
  expect(await Promise.all([download(), download()])).toEqual([done, done]);
  expect(pushed('download-progress').at(-1)).toBe(100);
  expect(await download()).toEqual({ ...done, reused: true });
  expect(await ask['check-for-updates']()).toMatchObject({ alreadyDownloaded: true, installerPath: path });
  expect(downloadRequests()).toHaveLength(1);
});

test.each([false, true])(
  'a download that breaks anywhere can be completed; the server ignores ranges: %s',
  async (ignoresRange) => {
    const { channel, download, downloadRequests, path, partial } = await setUpInstaller();
    const anywhere = Array.from({ length: 6 }, () => Math.floor(Math.random() * content.length));
    // The fixed cuts are the edges: nothing arrives, one byte arrives, or one byte is missing. The
    // random ones differ in each run, so the message of the assertion names the cut.
    for (const cutAt of [0, 1, 65_536, content.length - 1, ...anywhere]) {
      channel.line = { cutAt };
      expect((await download()).error, `cut at ${cutAt}`).toMatch(
        /^Файл скачан не полностью: \d+ из 300000 байт/,
      );
      expect(existsSync(path)).toBe(false);
      // After a cut at 0 the file exists but is empty, because `writeChunks` opens it before the
      // first chunk. The next request then has no `Range` header.
      const kept = readFileSync(partial).length;
      // A server that ignores ranges answers 200 instead of 206. The partial file must then be
      // overwritten from its start, or the kept bytes would be in it twice.
      channel.line = { ignoresRange };
      expect(await download()).toEqual({ success: true, path });
      expect(downloadRequests().at(-1)!.range).toBe(kept ? `bytes=${kept}-` : undefined);
      expect(readFileSync(path).equals(content)).toBe(true);
      // If the complete file stayed, the next round would reuse it and never reach the network.
      rmSync(path);
    }
  },
);

test('a download that breaks again and again continues where it was, and so does its progress', async () => {
  const { channel, download, partial, pushed } = await setUpInstaller();
  for (const cutAt of [100_000, 200_000]) {
    channel.line = { cutAt };
    await download();
    expect(readFileSync(partial).length).toBe(cutAt);
  }
  channel.line = {};
  expect((await download()).success).toBe(true);
  const percents = pushed('download-progress');
  // The count starts at the bytes already present: the first try ends at 33 percent, the second at
  // 67, the third at 100. A count from 0 would make the progress jump back. Equal neighbours are
  // allowed, since each try has its own reporter.
  expect(percents).toEqual(percents.toSorted((a, b) => a - b));
});

// A file of at least the full size is never continued: if its digest is wrong, it is deleted and
// fetched anew. The 1000 zero bytes look like a normal beginning, so the download continues after
// them. Only the digest of the result shows the mistake, and that try fails and deletes the file.
test.each([
  ['whole', content, true, 0],
  ['whole in size only', Buffer.alloc(content.length), true, 1],
  ['too long', Buffer.concat([content, content]), true, 1],
  ['the beginning of something else', Buffer.alloc(1000), false, 1],
])(
  'a file that an earlier run has left is used or replaced: it is %s',
  async (_, left, success, requests) => {
    const { download, downloadRequests, partial, folder } = await setUpInstaller();
    writeFileSync(partial, left);
    expect((await download()).success).toBe(success);
    expect(downloadRequests()).toHaveLength(requests);
    expect(readdirSync(folder)).toEqual(success ? [NAME] : []);
  },
);

// Only 416 deletes the ten bytes, because the server has refused to continue from there. The other
// errors say nothing against them. In the third row the file redirects to itself, so the fourth
// answer exceeds the limit of three redirects.
test.each([
  [{ status: 416 }, 'Сервер отверг докачку', false],
  [{ status: 503 }, 'Сервер ответил HTTP 503', true],
  [{ status: 302, location: NAME }, 'Слишком много редиректов', true],
  [{ status: 302, location: 'https://[' }, 'Некорректный redirect: ', true],
  [{ status: 302, location: 'http://127.0.0.1:1/x.exe' }, '"http:" not supported', true],
])('a download fails with the right message after the answer %o', async (answer, error, isKept) => {
  const { channel, download, partial } = await setUpInstaller();
  writeFileSync(partial, content.subarray(0, 10));
  channel.files.set(NAME, answer);
  expect((await download()).error).toContain(error);
  expect(existsSync(partial)).toBe(isKept);
});

test('three redirects are followed, and a file name that is taken costs no second download', async () => {
  const { channel, download, downloadRequests, path } = await setUpInstaller();
  channel.offer('c', content);
  for (const [from, location] of Object.entries({ [NAME]: 'a', a: 'b', b: 'c' })) {
    channel.files.set(from, { status: 302, location });
  }
  // A folder with the installer's name can be neither unlinked nor replaced by renaming a file.
  // The download therefore completes, and only its last step fails.
  mkdirSync(path);
  expect((await download()).error).toMatch(/^Не удалось сохранить установщик/);
  rmSync(path, { recursive: true });
  expect(await download()).toMatchObject({ success: true, reused: true });
  // Three redirects and the file itself make four requests. The second call adds none, because it
  // finds the complete `.partial` file.
  expect(downloadRequests()).toHaveLength(4);
});

test('a download ends if no data comes for a minute, and keeps what has arrived', async () => {
  const { channel, download, partial, pushed } = await setUpInstaller();
  channel.line = { stallAt: 3000 };
  // `setImmediate` stays real, so the loop below can let the network work while the clock stands
  // still.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const result = download();
  // The clock may move only after data has arrived. Before that, the limit for the body is not
  // running yet, and the minute would pass without effect.
  while (pushed('download-progress').length === 0) await new Promise(setImmediate);
  await vi.advanceTimersByTimeAsync(60_000);
  expect((await result).error).toBe('Закачка зависла: нет данных 60 секунд');
  expect(readFileSync(partial).length).toBe(3000);
});

test('a download that is longer than it should be is stopped before it fills the disk', async () => {
  const { channel, download, folder } = await setUpInstaller();
  channel.files.set(NAME, Buffer.alloc(10 * content.length));
  // The channel stops sending at 2,700,000 bytes, far beyond the expected 300,000. A download that
  // read on would hang there instead of ending with the error for a damaged file.
  channel.line = { stallAt: 9 * content.length };
  expect((await download()).error).toBe(DAMAGED_FILE_TEXT);
  expect(readdirSync(folder)).toEqual([]);
});

test("a page can't choose which file is downloaded or opened", async () => {
  const { ask, build, channel, download, downloadRequests, folder, path, open } = await setUpInstaller();
  // The same server really offers this file, with matching size and digest. It is refused only
  // because the check did not offer it.
  const other = channel.offer('Torvel-other.exe', Buffer.from('evil'));
  expect((await ask['download-update'](other.url, other.size, other.sha256)).error).toBe(NO_UPDATE_INFO);
  expect((await ask['download-update'](build.url, other.size, other.sha256)).error).toBe(NO_UPDATE_INFO);
  expect(downloadRequests()).toEqual([]);

  await download();
  // The content is that of the real installer, so the path alone must be the reason for the
  // refusal.
  writeFileSync(join(folder, 'calc.exe'), content);
  expect((await ask['run-installer'](join(folder, 'calc.exe'))).success).toBe(false);
  // The length stays the same, so only a new look at the digest, just before opening, can notice
  // the change.
  writeFileSync(path, Buffer.alloc(content.length));
  expect((await ask['run-installer'](path)).success).toBe(false);
  expect(open).not.toHaveBeenCalled();
});

test('the program opens the installer once, and ends only after that', async () => {
  const { ask, download, path, open, quit } = await setUpInstaller();
  await download();
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  open.mockResolvedValueOnce('Отказано');
  expect(await ask['run-installer'](path)).toEqual({ success: false, error: 'Отказано' });
  vi.advanceTimersByTime(5000);
  expect(quit).not.toHaveBeenCalled();
  // Together with the refused attempt above, `open` has then run twice: the two simultaneous
  // requests share one call and lead to one `quit`.
  await Promise.all([ask['run-installer'](path), ask['run-installer'](path)]);
  vi.advanceTimersByTime(1000);
  expect([open.mock.calls.length, quit.mock.calls.length]).toEqual([2, 1]);
});

test("if a file can't be opened, the answer says why", async () => {
  // The name contains spaces and `&`, which a shell would take apart. The second command prints
  // its first argument, which shows that the name arrives in one piece.
  const openWithCommand = (...command: string[]) =>
    openFile('a & b.exe', { TORVEL_OPENER: JSON.stringify(command) });
  expect(await openWithCommand(process.execPath, '-e', '')).toBe('');
  expect(
    await openWithCommand(process.execPath, '-e', 'console.error(process.argv[1]); process.exit(3)'),
  ).toBe('a & b.exe');
  expect(await openWithCommand('no-such-opener')).toContain('ENOENT');
});

// The name is decoded after the path is split, so an encoded slash or backslash ends up inside it,
// where the pattern forbids it. The broken escape makes the decoding throw, which leads to the
// same default name.
test.each([
  ['Torvel%20Cashier-2.7.1.exe?x=1', 'Torvel Cashier-2.7.1.exe'],
  ['Torvel%2F..%2F..%2Fx.exe', 'Torvel-Cashier-Setup.exe'],
  ['Torvel%5C..%5Cx.exe', 'Torvel-Cashier-Setup.exe'],
  ['Отчёт.xlsx', 'Torvel-Cashier-Setup.exe'],
  ['%E0%A4%A', 'Torvel-Cashier-Setup.exe'],
  ['', 'Torvel-Cashier-Setup.exe'],
])('a file from the address …/%s is saved as %s', (last, name) => {
  expect(installerFileNameFromUrl(`https://x.example/d/${last}`)).toBe(name);
});

// With 3.1.4 running, installers up to that version go at once, even partial ones. Later partial
// files and those without a version go after seven days, so 8 days is too old and 6 is not. A
// complete 3.1.5 stays at any age.
test('only old installers are deleted', async () => {
  const { folder } = await setUpChannel();
  const files: [name: string, daysOld: number, stays: boolean][] = [
    ['Torvel-Cashier-3.1.3.exe', 0, false],
    ['torvel-cashier-3.1.4-x64 (1).exe', 0, false],
    ['Torvel-Cashier-3.1.4-ia32.exe.partial', 0, false],
    ['Torvel-Cashier-3.1.5.exe.partial', 8, false],
    ['Torvel-Cashier-Setup.exe', 10, false],
    ['Torvel-Cashier-3.1.10.exe.partial', 6, true],
    ['Torvel-Cashier-3.1.5.exe', 30, true],
    ['Torvel-Cashier-Setup (2).exe', 6, true],
    ['other.exe', 99, true],
  ];
  for (const [name, daysOld] of files) {
    const at = new Date(Date.now() - daysOld * 86_400_000);
    writeFileSync(join(folder, name), 'x');
    utimesSync(join(folder, name), at, at);
  }
  await cleanupOldInstallers(folder, '3.1.4');
  // A missing folder counts as an empty one; if it made the call throw, this line would fail the
  // test.
  await cleanupOldInstallers(join(folder, 'missing'), '3.1.4');
  expect(readdirSync(folder).sort()).toEqual(files.filter(([, , stays]) => stays).map(([name]) => name));
});
