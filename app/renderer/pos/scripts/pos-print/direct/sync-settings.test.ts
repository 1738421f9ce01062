/*
 * Checks how the online and the offline page, each with its own stored copy, come to agree through
 * one record kept by the host. Each load builds a new fake page, fills its storage from the
 * previous load of the same origin and then imports the modules. The host's record lives outside
 * the pages, so a value saved by one page can reach the other. Writes are asynchronous, so a test
 * waits for them before it looks at the record.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { applySave } from '../../../../../printing/escpos/escpos-store.ts';
import type { EscposRecord, EscposSaveRequest, PageOrigin } from '../../../../../printing/escpos/records.ts';
import { fakePage, restorePage } from '../../../lib/fake-page.ts';

/**
 * Must equal ESCPOS_LS_KEY in copy.ts, otherwise the page wouldn't find the copies that the tests
 * prepare.
 */
const STORAGE_KEY = 'torvel_escpos_settings';

/**
 * Null stands for a host that has saved nothing yet.
 */
let record: EscposRecord | null;
let storages: Record<PageOrigin, Map<string, string>>;
let isAutoRasterOn: boolean;

// The flag is read at each call, not when the mock is created, so a test can change it before it
// loads a page.
vi.mock('../../pos-core/index.ts', () => ({ posFlag: () => isAutoRasterOn }));

beforeEach(() => {
  record = null;
  storages = { online: new Map(), offline: new Map() };
  isAutoRasterOn = true;
});
afterEach(restorePage);

/**
 * Advancing by 0 ms moves no clock, but lets timers that are due and pending promises run.
 */
const waitForWrites = () => vi.advanceTimersByTimeAsync(0);
const setStoredCopy = (origin: PageOrigin, copy: object) =>
  storages[origin].set(STORAGE_KEY, JSON.stringify(copy));

/** Loads a page again. The fake host keeps the settings by the real rules (`applySave`). */
async function loadPage(origin: PageOrigin) {
  restorePage();
  // A new mock for each load, so its calls count only what this load has sent.
  const escposSave = vi.fn(async (request: EscposSaveRequest) => {
    const answer = applySave(record, request, '2026-12-21T07:00:00.000Z');
    record = answer.record;
    return answer;
  });
  const print = { escposGet: async () => record, escposSave };
  const { storage } = fakePage({ DesktopBridge: { print }, isOfflineMode: origin === 'offline' });
  for (const [key, text] of storages[origin]) storage.set(key, text);
  // From here on the map is the page's live storage, so what the page writes is still there at its
  // next load.
  storages[origin] = storage;
  return { ...(await import('./copy.ts')), ...(await import('./sync-settings.ts')), escposSave };
}

async function loadAlignedPage(origin: PageOrigin) {
  const page = await loadPage(origin);
  page.escposHydrate();
  await waitForWrites();
  return page;
}

test('after its next load, a page prints with the settings that the other page has saved', async () => {
  setStoredCopy('offline', { font: 1 });
  let page = await loadAlignedPage('offline');
  page.escposSaveSettings({ font: 1, cut: false });
  await waitForWrites();
  // The offline page alone doesn't set the host's data. The record holds what that page had when
  // it was aligned, and the later `cut: false` isn't in it.
  expect(record).toEqual({ offline_seen: { font: 1 }, offline_seen_at: expect.any(String) });
  expect((await loadAlignedPage('offline')).escposSave).not.toHaveBeenCalled();

  page = await loadAlignedPage('online');
  // The number after the colon is the length of the hashed JSON: 2 for {} and, further down, 10
  // for {"font":0}.
  expect(page.readStoredCopy()).toEqual({ _cfgHash: '5465b825:2' });
  expect(page.escposSyncInfo()).toMatchObject({
    esc_from: 'online-empty',
    off_differ: 1,
    esc_ev: { kind: 'adopt' },
  });
  page.escposSaveSettings({ font: 0 });
  await waitForWrites();

  page = await loadAlignedPage('offline');
  // The settings of the online page have replaced the offline copy, including its own `font: 1`.
  expect(page.readStoredCopy()).toEqual({ font: 0, _cfgHash: '44e8a43e:10' });
  page.escposSaveSettings({ drawer: true });
  await waitForWrites();
  page = await loadAlignedPage('online');
  // This time the offline change does reach the online page, which takes it over without sending
  // anything back.
  expect(page.escposLoadSettings()).toEqual({ drawer: true, _cfgHash: expect.any(String) });
  expect(page.escposSave).not.toHaveBeenCalled();
});

const automaticRaster = { raster: true, autoRaster: { from: 0 } };

// The hash decides most rows. '44e8a43e:10' belongs to {"font":0}, so a copy { font: 0 } is
// unchanged since the last agreement and the host wins, while { font: 1 } was edited later and
// wins. Without a hash, a filled online copy wins but an offline one loses. An automatic raster
// setting loses although its hash differs.
test.each<[PageOrigin, object, object]>([
  ['online', { font: 1 }, { font: 1 }],
  ['online', {}, { cut: true }],
  ['online', { font: 0, _cfgHash: '44e8a43e:10' }, { cut: true }],
  ['offline', { font: 1 }, { cut: true }],
  ['offline', { font: 1, _cfgHash: '44e8a43e:10' }, { font: 1 }],
  ['offline', { ...automaticRaster, _cfgHash: '44e8a43e:10' }, { cut: true }],
])(
  'if the %s page has the copy %j and the host has other settings, both end with %j',
  async (origin, copy, winner) => {
    record = { adopted_at: '2026-01-01', data: { cut: true } };
    setStoredCopy(origin, copy);
    const page = await loadAlignedPage(origin);
    // Both sides are compared in one assertion, since a winner that only one of them has would
    // still be a disagreement. _escStrip removes the hash first.
    expect([record.data, page._escStrip(page.readStoredCopy())]).toEqual([winner, winner]);
  },
);

test('settings that are saved during the alignment are not lost', async () => {
  record = { adopted_at: '2026-01-01', data: { cut: true } };
  const page = await loadPage('online');
  page.escposHydrate();
  // No wait stands between the two calls, so the save happens while the alignment is still under
  // way.
  page.escposSaveSettings({ font: 0 });
  await waitForWrites();
  expect([record.data, page.readStoredCopy()]).toEqual([{ font: 0 }, { font: 0, _cfgHash: '44e8a43e:10' }]);
});

test('a value that the host refuses stays in the copy, and is sent again after the next load', async () => {
  // 70000 is above 65535, the highest TCP port, and the fake host answers with `bad_port`.
  (await loadAlignedPage('online')).escposSaveSettings({ port: 70000 });
  await waitForWrites();
  const page = await loadAlignedPage('online');
  // The host keeps the empty settings from the first alignment, while the copy keeps the refused
  // port.
  expect([record?.data, page.escposLoadSettings().port]).toEqual([{}, 70000]);
  expect(page.escposSyncInfo()).toMatchObject({
    esc_ev: { kind: 'save_fail', origin: 'online', error: 'bad_port' },
  });
});

test("the offline page gets the server's flag for printing pictures", async () => {
  isAutoRasterOn = false;
  // The order matters: the online page loads first, and the offline page is then expected to have
  // the flag in window.POS_FLAGS.
  await loadAlignedPage('online');
  await loadAlignedPage('offline');
  expect(window.POS_FLAGS).toEqual({ auto_raster: false });
});

test('the copy of an old version loses its unreliable settings, but keeps a table that somebody has chosen', async () => {
  setStoredCopy('online', { codepage: 17, enabled: true, raster: true });
  // Without an encoding the table is dropped, and without `modeChosen` both modes are, so nothing
  // remains.
  expect((await loadPage('online')).escposLoadSettings()).toEqual({});
  setStoredCopy('online', { codepage: 6, encoding: 'cp1251', printerName: 'POS58' });
  const { escposLoadSettings, escposSavedCodepage, escposCodepageFor } = await loadPage('online');
  // The encoding keeps table 6, which is filed under the copy's printer as { POS58: 6 } and marked
  // as legacy. For XP no table is saved, so escposSavedCodepage gives undefined, but
  // escposCodepageFor falls back to the shared 6.
  const oldCopy = escposLoadSettings();
  expect(
    ['POS58', 'XP'].map((name) => [escposSavedCodepage(oldCopy, name), escposCodepageFor(oldCopy, name)]),
  ).toEqual([
    [6, 6],
    [undefined, 6],
  ]);
});
