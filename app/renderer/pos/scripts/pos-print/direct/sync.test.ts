/*
 * Plays loads of the online and the offline page against one host record, to check which settings
 * win and what each page's copy holds afterwards. `record` and `storages` outlive a load, while
 * each load gets a new fake page whose bridge passes saves through the real `applySave`. A test
 * puts copies in place with `keep`, loads with `load` or `aligned`, and lets the queued writes
 * finish with `settled` before it compares the record with the copy.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { applySave } from '../../../../../printing/escpos/escpos-store.ts';
import type { EscposRecord, EscposSave, PageOrigin } from '../../../../../printing/escpos/records.ts';
import { fakePage, restorePage } from '../../../lib/fake-page.ts';

const KEY = 'torvel_escpos_settings';

let record: EscposRecord | null;
let storages: Record<PageOrigin, Map<string, string>>;
let isSwitchOn: boolean;

// The switch is read at each call, so a test may still change it before it loads a page.
vi.mock('../../pos-core/index.ts', () => ({ posFlag: () => isSwitchOn }));

beforeEach(() => {
  record = null;
  storages = { online: new Map(), offline: new Map() };
  isSwitchOn = true;
});
afterEach(restorePage);

/**
 * No time has to pass: this only lets the pending promises run out, including the writes queued
 * behind `escposHydrate`.
 */
const settled = () => vi.advanceTimersByTimeAsync(0);
const keep = (origin: PageOrigin, copy: object) => storages[origin].set(KEY, JSON.stringify(copy));

/** One more load of a page, on a machine that keeps its record by the real rules. */
async function load(origin: PageOrigin) {
  restorePage();
  // The answer's record replaces the old one after a refused save too, so the rules in `applySave`
  // alone decide what remains.
  const escposSave = vi.fn(async (request: EscposSave) => {
    const answer = applySave(record, request, '2026-12-21T07:00:00.000Z');
    record = answer.record;
    return answer;
  });
  const print = { escposGet: async () => record, escposSave };
  const { storage } = fakePage({ DesktopBridge: { print }, isOfflineMode: origin === 'offline' });
  for (const [key, text] of storages[origin]) storage.set(key, text);
  // The new page's own storage takes the place of the old map, so the next load of this origin
  // finds what this page wrote.
  storages[origin] = storage;
  return { ...(await import('./copy.ts')), ...(await import('./sync.ts')), escposSave };
}

/**
 * Waiting for `escposHydrate` alone would be too short, because the online page queues its write
 * of `auto_raster` behind it.
 */
async function aligned(origin: PageOrigin) {
  const page = await load(origin);
  page.escposHydrate();
  await settled();
  return page;
}

test('what either page saves, the other one prints with after its next load', async () => {
  keep('offline', { font: 1 });
  let page = await aligned('offline');
  page.escposSaveSettings({ font: 1, cut: false });
  await settled();
  expect(record).toEqual({ offline_seen: { font: 1 }, offline_seen_at: expect.any(String) });
  // The edit with `cut` is in the offline copy only, since no record was adopted. This load saves
  // nothing, because the first note in `offline_seen` is not replaced.
  expect((await aligned('offline')).escposSave).not.toHaveBeenCalled();

  page = await aligned('online');
  // The online copy was empty, so the adopted data is `{}`. It differs from the noted `{ font: 1
  // }`, hence `off_differ: 1`.
  expect(page.storedCopy()).toEqual({ _cfgHash: '5465b825:2' });
  expect(page.escposSyncInfo()).toMatchObject({
    esc_from: 'online-empty',
    off_differ: 1,
    esc_ev: { kind: 'adopt' },
  });
  page.escposSaveSettings({ font: 0 });
  await settled();

  page = await aligned('offline');
  // The offline copy had other settings but no hash, so on this page the record wins.
  expect(page.storedCopy()).toEqual({ font: 0, _cfgHash: '44e8a43e:10' });
  page.escposSaveSettings({ drawer: true });
  await settled();
  page = await aligned('online');
  expect(page.escposLoadSettings()).toEqual({ drawer: true, _cfgHash: expect.any(String) });
  // The online copy still matches its hash and gives way to the record, and the earlier online
  // load has already saved the switch. So there is nothing to send.
  expect(page.escposSave).not.toHaveBeenCalled();
});

const automatic = { raster: true, autoRaster: { from: 0 } };

// `44e8a43e:10` is the hash of `{ font: 0 }`. Beside `font: 0` it means an unchanged copy, which
// loses; beside `font: 1` it means an edit that the host hasn't taken, which wins. Without a hash
// only the online copy wins, and an empty one loses. The last row is changed too, but the offline
// page may not bring in automatic raster.
test.each<[PageOrigin, object, object]>([
  ['online', { font: 1 }, { font: 1 }],
  ['online', {}, { cut: true }],
  ['online', { font: 0, _cfgHash: '44e8a43e:10' }, { cut: true }],
  ['offline', { font: 1 }, { cut: true }],
  ['offline', { font: 1, _cfgHash: '44e8a43e:10' }, { font: 1 }],
  ['offline', { ...automatic, _cfgHash: '44e8a43e:10' }, { cut: true }],
])('the %s copy %j against another record ends as %j', async (origin, copy, winner) => {
  record = { adopted_at: '2026-01-01', data: { cut: true } };
  keep(origin, copy);
  const page = await aligned(origin);
  expect([record.data, page._escStrip(page.storedCopy())]).toEqual([winner, winner]);
});

// The alignment reads the still empty copy before it waits for the host, and the save comes during
// that wait. The push is queued behind the alignment, so `{ font: 0 }` reaches the record last.
test('a save during the alignment is not undone by it', async () => {
  record = { adopted_at: '2026-01-01', data: { cut: true } };
  const page = await load('online');
  page.escposHydrate();
  page.escposSaveSettings({ font: 0 });
  await settled();
  expect([record.data, page.storedCopy()]).toEqual([{ font: 0 }, { font: 0, _cfgHash: '44e8a43e:10' }]);
});

test('a value that the record refuses stays in the copy, and is tried again', async () => {
  (await aligned('online')).escposSaveSettings({ port: 70000 });
  await settled();
  const page = await aligned('online');
  expect([record?.data, page.escposLoadSettings().port]).toEqual([{}, 70000]);
  // Only the retry during a load notes an `origin`; a refused `_escPush` notes the error alone. So
  // this event proves that the second load tried the port again.
  expect(page.escposSyncInfo()).toMatchObject({
    esc_ev: { kind: 'save_fail', origin: 'online', error: 'bad_port' },
  });
});

// The online page must load first: it creates the adopted record and saves the switch there, which
// the offline page never does.
test("the server's switch reaches the offline page", async () => {
  isSwitchOn = false;
  await aligned('online');
  await aligned('offline');
  expect(window.POS_FLAGS).toEqual({ auto_raster: false });
});

// These loads don't call `escposHydrate`, so the results come from reading the copy alone. The
// code page 6 counts as saved only for the printer named in the copy, but is still used for
// another one.
test('copies of older versions are read with care', async () => {
  keep('online', { codepage: 17, enabled: true, raster: true });
  expect((await load('online')).escposLoadSettings()).toEqual({});
  keep('online', { codepage: 6, encoding: 'cp1251', printerName: 'POS58' });
  const { escposLoadSettings, escposSavedCodepage, escposCodepageFor } = await load('online');
  const old = escposLoadSettings();
  expect(
    ['POS58', 'XP'].map((name) => [escposSavedCodepage(old, name), escposCodepageFor(old, name)]),
  ).toEqual([
    [6, 6],
    [undefined, 6],
  ]);
});
