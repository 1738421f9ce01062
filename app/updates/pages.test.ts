/*
 * Runs the page handlers against a real download server and then reads from the disk which pages
 * are installed. `setUpPages` installs a first bundle through the same handlers, and most tests
 * then publish another one, disturb something and look at the result. A check has to come before a
 * download, because the download accepts only the address and version that a check has offered.
 * Some tests call the unpacking or the start-up validation directly, and the last one runs the
 * update in child processes that kill themselves.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { zip } from '../../practice-shop/counter/updates/zip.ts';
import { pageFile } from '../shell/page-files.ts';
import { NO_UPDATE_INFO } from './channel.ts';
import { DAMAGED_FILE_TEXT } from './files.ts';
import { installedVersion, validateRendererOverride } from './installed-pages.ts';
import { pageHandlers } from './pages.ts';
import { setUpChannel } from './test-channel.ts';
import { unpackPages } from './unpack.ts';

/**
 * No page here refers to `pin.js`, so `checkPages` doesn't parse it. A bare version such as
 * 3.1.4-r120 is not a valid script and would be refused otherwise.
 */
const FILES = ['pin.html', 'static/js/pin.js', 'static/fonts/a', 'static/img/a'];
/**
 * The whole user data folder after an update, successful or not. An archive or a half-unpacked
 * bundle that was left behind makes the comparison fail.
 */
const TIDY_FOLDER = ['renderer-override', 'renderer-version.json'];
/** In these pages, every file contains the version of its bundle. */
const pagesOfVersion = (version: string) => Object.fromEntries(FILES.map((name) => [name, version]));

// The timeout test replaces the timers and doesn't restore them itself. This also restores them
// when that test fails halfway.
afterEach(() => void vi.useRealTimers());

/** The installed version. If the version file and the pages do not agree, all versions that were found. */
function findInstalledVersions(userDataPath: string): string {
  const files = FILES.map((name) => readFileSync(join(userDataPath, 'renderer-override', name), 'utf8'));
  // Equal versions collapse into one, so a consistent till gives "3.1.4-r120". A mixture gives
  // "3.1.4-r120,3.1.4-r121", and a missing version record leaves an empty text before the first
  // comma.
  return [...new Set([installedVersion(userDataPath)?.version, ...files])].join();
}

/** A till on which the pages 3.1.4-r120 are installed. */
async function setUpPages() {
  const channelSetUp = await setUpChannel();
  const userDataPath = join(channelSetUp.folder, 'till');
  mkdirSync(userDataPath);
  const ask = pageHandlers(channelSetUp.host, { bases: [channelSetUp.channel.base], userDataPath });
  // `more` is spread last, so it can replace the true size or digest. The archive is called
  // `p.zip` in each release, so a test can swap the served file later while the manifest stays the
  // same.
  function release(version: string, archive = zip(pagesOfVersion(version)), more = {}): void {
    channelSetUp.publish('renderer-latest.json', {
      version,
      ...channelSetUp.channel.offer('p.zip', archive),
      ...more,
    });
  }
  async function update() {
    // If the check offers nothing, the address stays empty and the download is refused, so the
    // caller sees a failed result and no exception.
    const { url = '', latestVersion = '' } = await ask['check-renderer-update']();
    return ask['download-renderer-update'](url, latestVersion);
  }
  release('3.1.4-r120');
  expect(await update()).toEqual({ success: true });
  return { ...channelSetUp, userDataPath, ask, release, update };
}

// The host is version 3.1.4. Revision r110 is an update because any difference counts, even a step
// back. 3.1.3-r200 is refused because it was built for an older program, and r121 because it has
// no digest.
test.each([
  ['3.1.4-r120', {}, false],
  ['3.1.4-r110', {}, true],
  ['3.1.5-r10', {}, true],
  ['3.1.3-r200', {}, false],
  ['3.1.4-r121', { sha256: '' }, false],
])('the pages %s %o are an update: %s', async (latestVersion, more, hasUpdate) => {
  const { ask, release } = await setUpPages();
  release(latestVersion, undefined, more);
  const currentVersion = '3.1.4-r120';
  expect(await ask['check-renderer-update']()).toMatchObject({ hasUpdate, currentVersion, latestVersion });
});

test('only pages that were offered are installed, and two requests install them once', async () => {
  const { ask, release, userDataPath, downloadRequests, pushed, channel } = await setUpPages();
  // The next bundle has no `setup.html`. The last assertion shows that the old one is gone, so an
  // installation replaces the folder and doesn't merge into it.
  writeFileSync(join(userDataPath, 'renderer-override', 'setup.html'), 'old');
  // `with` is allowed in a classic script but is a syntax error in a module, so this passes only
  // if the script is parsed as a classic one.
  const start = { 'loading.html': SCRIPT_TAG, 'loading.js': 'with (window) start();' };
  release('3.1.4-r121', zip({ ...pagesOfVersion('3.1.4-r121'), ...start }));
  const { url = '' } = await ask['check-renderer-update']();
  const download = (address: string) => ask['download-renderer-update'](address, '3.1.4-r121');
  expect(await download(`${channel.base}/other.zip`)).toEqual({ success: false, error: NO_UPDATE_INFO });
  // The first call stores its promise before it returns, so the second call gets the same
  // installation.
  expect(await Promise.all([download(url), download(url)])).toEqual([{ success: true }, { success: true }]);

  // One request belongs to the installation in `setUpPages`, the other to both calls above.
  expect(downloadRequests()).toHaveLength(2);
  expect(pushed('renderer-download-progress').at(-1)).toBe(100);
  expect(findInstalledVersions(userDataPath)).toBe('3.1.4-r121');
  expect(readdirSync(userDataPath)).toEqual(TIDY_FOLDER);
  expect(pageFile(userDataPath, 'pin')).toContain('renderer-override');
  expect(pageFile(userDataPath, 'setup')).not.toContain('renderer-override');
});

test('pages that were deleted by hand come back only with the next release', async () => {
  const { ask, release, userDataPath } = await setUpPages();
  rmSync(join(userDataPath, 'renderer-override'), { recursive: true });
  validateRendererOverride(userDataPath, '3.1.4');
  expect(pageFile(userDataPath, 'pin')).not.toContain('renderer-override');
  // The version record is still there without the folder, so r120 counts as installed and is not
  // offered again.
  expect(await ask['check-renderer-update']()).toMatchObject({ hasUpdate: false });
  release('3.1.4-r121');
  expect(await ask['check-renderer-update']()).toMatchObject({ hasUpdate: true });
});

const archiveWithEntry = (name: string) => zip({ ...pagesOfVersion('new'), [name]: 'evil' });
/**
 * Without `script`, the archive has no `loading.js` at all. An empty or blank text still adds the
 * file, which is a different failure.
 */
const archiveWithStartPage = (page: string, script?: string) =>
  zip({
    ...pagesOfVersion('new'),
    'loading.html': page,
    ...(script !== undefined && { 'loading.js': script }),
  });
const SCRIPT_TAG = '<script src="loading.js"></script>';

// The expected text shows which check stopped the update. The `.css` case also shows that a query
// such as `?v=1` is cut off before the file is looked up.
test.each([
  ['another digest', { more: { sha256: 'ab'.repeat(32) } }, DAMAGED_FILE_TEXT],
  ['another size', { more: { size: 7 } }, DAMAGED_FILE_TEXT],
  ['a cut line', { line: { cutAt: 200 } }, 'aborted'],
  ['a missing file', { served: { status: 404 } }, 'HTTP 404'],
  ['no archive', { archive: Buffer.from('<html>') }, 'central directory'],
  ['a name above the folder', { archive: archiveWithEntry('../evil') }, 'invalid relative path'],
  ['the same with backslashes', { archive: archiveWithEntry('a\\..\\..\\evil') }, 'invalid relative path'],
  ['an absolute name', { archive: archiveWithEntry('/tmp/evil') }, 'absolute path'],
  ['a drive', { archive: archiveWithEntry('C:/evil') }, 'absolute path'],
  [
    'a page without its script',
    { archive: archiveWithStartPage('<script src="static/js/x.js"></script>') },
    'x.js',
  ],
  [
    'a page without its styles',
    { archive: archiveWithStartPage('<link rel="stylesheet" href="x.css?v=1">') },
    'x.css',
  ],
  ['a start-up page without any script', { archive: archiveWithStartPage('<html><body>') }, 'loading.html'],
  ['an empty page', { archive: zip({ ...pagesOfVersion('new'), 'setup.html': '' }) }, 'setup.html'],
  ['an empty script', { archive: archiveWithStartPage(SCRIPT_TAG, '\n') }, 'loading.js'],
  [
    'a module for a script',
    { archive: archiveWithStartPage(SCRIPT_TAG, 'import "./start.js";') },
    'loading.js',
  ],
  ['a cut script', { archive: archiveWithStartPage(SCRIPT_TAG, '(() => { start(') }, 'loading.js'],
  ['a folder in the place of a page', { archive: archiveWithEntry('loading.html/evil') }, 'EISDIR'],
])('%s in an update leaves the installed pages unchanged', async (_, trouble, error) => {
  const { release, update, userDataPath, channel } = await setUpPages();
  release(
    '3.1.4-r121',
    'archive' in trouble ? trouble.archive : undefined,
    'more' in trouble ? trouble.more : {},
  );
  // These faults are set only now, because the first installation in `setUpPages` must succeed
  // over the same channel.
  if ('line' in trouble) channel.line = trouble.line;
  if ('served' in trouble) channel.files.set('p.zip', trouble.served);
  expect(await update()).toEqual({ success: false, error: expect.stringContaining(error) });
  expect(findInstalledVersions(userDataPath)).toBe('3.1.4-r120');
  expect(readdirSync(userDataPath)).toEqual(TIDY_FOLDER);
});

test('an archive that is longer than it should be is stopped before it fills the disk', async () => {
  const { release, update, channel } = await setUpPages();
  release('3.1.4-r121');
  channel.files.set('p.zip', Buffer.alloc(1_000_000));
  // The server stalls before the end. A download that compared the size only after the last byte
  // would wait here and fail with another error.
  channel.line = { stallAt: 900_000 };
  expect(await update()).toEqual({ success: false, error: DAMAGED_FILE_TEXT });
});

test('if no data comes, the error is the word that the start-up page knows', async () => {
  const { release, update, userDataPath, channel, pushed } = await setUpPages();
  release('3.1.4-r121');
  channel.line = { stallAt: 100 };
  // Only these two functions are faked. The network and `setImmediate`, which the loop below
  // needs, go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const result = update();
  // The last report is still the 100 of the first installation. Another number means that data of
  // the new download has arrived, and only then may the clock jump over the 60 seconds of silence.
  while (pushed('renderer-download-progress').at(-1) === 100) await new Promise(setImmediate);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await result).toEqual({ success: false, error: 'timeout' });
  expect(findInstalledVersions(userDataPath)).toBe('3.1.4-r120');
});

test('fonts and pictures that an update lacks come from the program', async () => {
  const { folder } = await setUpChannel();
  const inFolder = (path: string) => join(folder, path);
  for (const name of ['fonts/deep', 'img']) {
    mkdirSync(inFolder(`built/static/${name}`), { recursive: true });
    writeFileSync(inFolder(`built/static/${name}/built`), 'built');
  }
  // The archive brings its own `static/img`, so the built-in pictures are not mixed in. It has no
  // `static/fonts`, so that folder is copied with its subfolders.
  writeFileSync(inFolder('p.zip'), zip({ 'static/img/': '', 'static/img/own': 'own' }));
  await unpackPages(inFolder('p.zip'), inFolder('next'), inFolder('built'));
  expect(readFileSync(inFolder('next/static/fonts/deep/built'), 'utf8')).toBe('built');
  expect(readdirSync(inFolder('next/static/img'))).toEqual(['own']);
});

test('pages that another program version has installed are deleted at the next start', async () => {
  const { userDataPath } = await setUpPages();
  const record = join(userDataPath, 'renderer-version.json');
  const installed = readFileSync(record);
  // This record lacks `app_version`, so it doesn't tell which program installed the pages, and
  // they must survive even a start of 3.1.5. The full record, which names 3.1.4, is put back
  // afterwards.
  writeFileSync(record, '{"version":"3.1.4-r120"}');
  validateRendererOverride(userDataPath, '3.1.5');
  writeFileSync(record, installed);
  validateRendererOverride(userDataPath, '3.1.4');
  expect(findInstalledVersions(userDataPath)).toBe('3.1.4-r120');
  validateRendererOverride(userDataPath, '3.1.5');
  expect(readdirSync(userDataPath)).toEqual([]);
});

test('after it was killed during an update, the till starts with all old pages or all new ones', async () => {
  const { release, userDataPath, folder, channel } = await setUpPages();
  release('3.1.4-r121');
  // The child doesn't share the certificates that were set in this process. Node reads this
  // variable when it starts, so the file must exist before the first spawn.
  const env = { ...process.env, NODE_EXTRA_CA_CERTS: join(folder, 'ca.pem') };
  writeFileSync(env.NODE_EXTRA_CA_CERTS, channel.certificate);
  const foundVersions: string[] = [];
  let sawNoPages = false;

  // Run number n dies before the nth disk change, and each run gets a fresh copy with r120. The
  // loop ends when the number exceeds the changes that an update makes, so the child finishes with
  // code 0.
  for (let step = 1, isKilled = true; isKilled; step++) {
    const copy = join(folder, `step-${step}`);
    cpSync(userDataPath, copy, { recursive: true });
    const args = [join(import.meta.dirname, 'test-updater.ts'), copy, channel.base, String(step)];
    const [code] = await once(spawn(process.execPath, args, { env, stdio: 'ignore' }), 'close');
    isKilled = code !== 0;
    // A child that fails for another reason also ends with a code other than 0. This limit keeps
    // the loop from running forever.
    expect(step).toBeLessThan(60);
    // This must look before the validation in the next line, which brings the missing folder back.
    sawNoPages ||= !existsSync(join(copy, 'renderer-override'));
    validateRendererOverride(copy, '3.1.4');
    expect(readdirSync(copy), `step ${step}`).toEqual(TIDY_FOLDER);
    foundVersions.push(findInstalledVersions(copy));
  }
  // Both versions must occur, so the kills fell before and after the swap. A mixed set of pages
  // would show up here as a third value.
  expect([...new Set(foundVersions)]).toEqual(['3.1.4-r120', '3.1.4-r121']);
  // One of these steps was the worst moment, between the two renames, when there are no installed pages.
  expect(sawNoPages).toBe(true);
}, 90_000);
