/*
 * Checks how the page header gets its data: from one bootstrap answer, from session storage on the
 * next page, or not at all on pages without a header. The test page defines global `apply…`
 * functions before the site's scripts load, and each call is recorded in `calls` in the order it
 * happens. Tests replace the server's answer, the clock or `fetch` itself and then compare the
 * recorded calls.
 */
import { expect, test } from 'vitest';
import { expectSoon, useSite } from './site.ts';

const site = useSite();

const HEADER_FUNCTIONS =
  `ProductionEnabled SalesRepEnabled DeliveryEnabled XReportAllowed ShowTooltips Stores SummaryAccess
  NotificationsBootstrap Unfiscalized`.split(/\s+/);
/**
 * Reloading the page runs this script again, so `calls` then holds only what the new page did.
 */
const recordingScript = (names = HEADER_FUNCTIONS) =>
  `<script>calls = []; for (const name of ${JSON.stringify(names)})
    window['apply' + name] = (value) => calls.push([name, value])</script>`;
const headerCalls = () => site.run<[string, unknown][]>('calls');
const calledNames = async () => (await headerCalls()).map(([name]) => name);
/**
 * Playwright asks the newest matching route first, so each call replaces the answer set before.
 */
const answerBootstrap = (answer: object) =>
  site.page.route('**/api/bootstrap', (route) => route.fulfill(answer));
/**
 * The comma expression empties the list, then returns the promise of the refresh, which Playwright
 * waits for. The calls are complete when this returns.
 */
const refreshHeader = () => site.run('calls = [], TorvelBootstrap.refresh()');

test('each part of the answer goes to its function, and some missing parts get a default value', async () => {
  await site.openTestPage(recordingScript(), '/login/reset');
  await answerBootstrap({
    json: { success: true, settings: { delivery_enabled: 1, show_tooltips: 0 }, stores: [] },
  });
  expect(await refreshHeader()).toMatchObject({ success: true });
  const always = [
    ['SummaryAccess', { has_access: false }],
    ['NotificationsBootstrap', { notifications: { counts: {}, total: 0 } }],
  ];
  expect(await headerCalls()).toEqual([
    ['ProductionEnabled', false],
    ['SalesRepEnabled', false],
    ['DeliveryEnabled', true],
    ['XReportAllowed', false],
    ['ShowTooltips', true],
    ['Stores', []],
    ...always,
  ]);

  // With neither settings nor stores in the answer, their functions are not called at all. Only
  // the two in `always` still get a default value.
  await answerBootstrap({ json: { success: true } });
  await refreshHeader();
  expect(await headerCalls()).toEqual(always);

  // Each of these must leave the header untouched: a refusal, an error status with a good body,
  // JSON sent as HTML, and a body that can't be parsed.
  for (const failure of [
    { json: { success: false, stores: [] } },
    { status: 500, json: { success: true } },
    { contentType: 'text/html', body: '{"success":true}' },
    { contentType: 'application/json', body: '{' },
  ]) {
    await answerBootstrap(failure);
    await refreshHeader();
    expect(await headerCalls()).toEqual([]);
  }
});

test('if one function throws an error, it is logged and the others still run, also without session storage', async () => {
  await site.openTestPage(`${recordingScript(['SummaryAccess'])}<script>
    applyStores = () => { throw new Error('broken') };
    Object.defineProperty(window, 'sessionStorage', { get() { throw new Error('refused') } })</script>`);
  await expectSoon(calledNames).toEqual(['SummaryAccess']);
  expect(site.logged).toEqual([expect.stringMatching(/^\[bootstrap\] applyStores .*broken/)]);
});

test('the next page shows the stored header for one minute, and the fiscal notice for five', async () => {
  await site.openTestPage(recordingScript(['Stores', 'Unfiscalized']));
  await expectSoon(calledNames).toEqual(['Stores']);
  await site.advanceClock(2000);
  await expectSoon(calledNames).toEqual(['Stores', 'Unfiscalized']);
  // From here on no API request succeeds, so whatever a reloaded page shows must come from session
  // storage.
  await site.page.route('**/api/**', (route) => route.abort());

  // Ages are counted from the time stored with the header, not from the start of the test.
  const written = await site.run<number>('JSON.parse(sessionStorage.torvel_bootstrap_v1).t');
  async function reloadAndListCalls(ms: number) {
    await site.page.clock.setFixedTime(written + ms);
    await site.page.reload();
    return calledNames();
  }
  expect(await reloadAndListCalls(60_000)).toEqual(['Stores', 'Unfiscalized']);
  // The limit is inclusive: 60,000 ms still counts as fresh, and one more millisecond does not.
  expect(await reloadAndListCalls(60_001)).toEqual(['Unfiscalized']);
  // The clock moved 2000 ms after the header arrived, so the notice may be that much younger.
  // 303,000 ms is past five minutes in either case.
  expect(await reloadAndListCalls(303_000)).toEqual([]);
  await site.run('TorvelBootstrap.invalidate()');
  // The clock goes back to an age at which neither entry would be too old, so the empty list does
  // not come from expiry.
  expect(await reloadAndListCalls(3000)).toEqual([]);
});

test('pages without a header send no requests', async () => {
  // Replaces `fetch` before the site's scripts run, so requests are counted and none is sent.
  const countingScript = '<script>asked = 0; fetch = async () => asked++</script>';
  // "/pos" matches as a whole path or before a slash, so "/posters" still has a header, while
  // "/loginx" has none.
  const expectedRequests = { '/pos': 0, '/pos/x': 0, '/loginx': 0, '/cashier-login': 0, '/posters': 2 };
  for (const [path, times] of Object.entries(expectedRequests)) {
    await site.openTestPage(countingScript, path);
    await site.advanceClock(2000);
    expect([path, await site.run('asked')]).toEqual([path, times]);
  }
});
