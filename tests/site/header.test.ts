import { expect, test } from 'vitest';
import { soon, useSite } from './site.ts';

const site = useSite();

const NAMES =
  `ProductionEnabled SalesRepEnabled DeliveryEnabled XReportAllowed ShowTooltips Stores SummaryAccess
  NotificationsBootstrap Unfiscalized`.split(/\s+/);
const listening = (names = NAMES) =>
  `<script>calls = []; for (const name of ${JSON.stringify(names)})
    window['apply' + name] = (value) => calls.push([name, value])</script>`;
const calls = () => site.run<[string, unknown][]>('calls');
const called = async () => (await calls()).map(([name]) => name);
const answerWith = (answer: object) => site.page.route('**/api/bootstrap', (route) => route.fulfill(answer));
const refresh = () => site.run('calls = [], TorvelBootstrap.refresh()');

test('each piece of the answer goes to its function, and what is missing has a stand-in', async () => {
  await site.openBare(listening(), '/login/reset');
  await answerWith({
    json: { success: true, settings: { delivery_enabled: 1, show_tooltips: 0 }, stores: [] },
  });
  expect(await refresh()).toMatchObject({ success: true });
  const always = [
    ['SummaryAccess', { has_access: false }],
    ['NotificationsBootstrap', { notifications: { counts: {}, total: 0 } }],
  ];
  expect(await calls()).toEqual([
    ['ProductionEnabled', false],
    ['SalesRepEnabled', false],
    ['DeliveryEnabled', true],
    ['XReportAllowed', false],
    ['ShowTooltips', true],
    ['Stores', []],
    ...always,
  ]);

  await answerWith({ json: { success: true } });
  await refresh();
  expect(await calls()).toEqual(always);

  for (const failure of [
    { json: { success: false, stores: [] } },
    { status: 500, json: { success: true } },
    { contentType: 'text/html', body: '{"success":true}' },
    { contentType: 'application/json', body: '{' },
  ]) {
    await answerWith(failure);
    await refresh();
    expect(await calls()).toEqual([]);
  }
});

test('a function that throws is logged and stops no other, also where nothing can be stored', async () => {
  await site.openBare(`${listening(['SummaryAccess'])}<script>
    applyStores = () => { throw new Error('broken') };
    Object.defineProperty(window, 'sessionStorage', { get() { throw new Error('refused') } })</script>`);
  await soon(called).toEqual(['SummaryAccess']);
  expect(site.logged).toEqual([expect.stringMatching(/^\[bootstrap\] applyStores .*broken/)]);
});

test('the next page shows the last header at once for a minute, and the fiscal notice for five', async () => {
  await site.openBare(listening(['Stores', 'Unfiscalized']));
  await soon(called).toEqual(['Stores']);
  await site.pass(2000);
  await soon(called).toEqual(['Stores', 'Unfiscalized']);
  await site.page.route('**/api/**', (route) => route.abort());

  const written = await site.run<number>('JSON.parse(sessionStorage.torvel_bootstrap_v1).t');
  async function openAfter(ms: number) {
    await site.page.clock.setFixedTime(written + ms);
    await site.page.reload();
    return called();
  }
  expect(await openAfter(60_000)).toEqual(['Stores', 'Unfiscalized']);
  expect(await openAfter(60_001)).toEqual(['Unfiscalized']);
  expect(await openAfter(303_000)).toEqual([]);
  await site.run('TorvelBootstrap.invalidate()');
  expect(await openAfter(3000)).toEqual([]);
});

test('pages without a header ask nothing', async () => {
  const counting = '<script>asked = 0; fetch = async () => asked++</script>';
  const asks = { '/pos': 0, '/pos/x': 0, '/loginx': 0, '/cashier-login': 0, '/posters': 2 };
  for (const [path, times] of Object.entries(asks)) {
    await site.openBare(counting, path);
    await site.pass(2000);
    expect([path, await site.run('asked')]).toEqual([path, times]);
  }
});
