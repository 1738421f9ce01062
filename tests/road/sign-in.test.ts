/*
 * Takes a new till from pairing to its first sign-in, then through a start without the server and
 * a sign-out during an outage. The tests share one till and must run in order, since the offline
 * sign-in needs the cashier who signed in online before, and the last test starts on the page that
 * the second one opened. Besides the pages, they check what is left behind: secrets in the till's
 * files and open sessions in the shop's database.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { Answer, Call } from '../../practice-shop/http.ts';
import { findRoute } from '../../practice-shop/routes.ts';
import { useWorkplace } from '../use-workplace.ts';

const workplace = useWorkplace({ till: 'off' });

/**
 * Searches the raw bytes of the files in the till's data folder, so it finds text that is stored
 * as it is, but not compressed or encrypted text. It returns paths, so a failure names the file.
 */
function filesContaining(text: string): string[] {
  const all = readdirSync(workplace.machine.userDataPath, { recursive: true, withFileTypes: true });
  const files = all.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name));
  return files.filter((file) => readFileSync(file).includes(text));
}

/**
 * The POS page as a real shop may send it, without rules for caches. It is not compressed, so that its text
 * can be found in the browser's files.
 */
function posWithoutCacheRules(call: Call): object {
  delete call.headers['accept-encoding'];
  const answer = findRoute('GET', '/pos')!.handler(call) as Answer;
  delete answer.headers['cache-control'];
  return answer;
}

test('a new till pairs with a code of six digits, downloads the shop’s data and lets a cashier in', async () => {
  // The order of the two keys matters, because their values fill the two placeholders of the
  // INSERT by position.
  const terminal = { access_token: 'opens-the-terminal', refresh_token: 'renews-that-key' };
  workplace.shop.db
    .prepare(`INSERT INTO terminals (name, ip_address, port, account_id, is_enabled, terminal_type,
      access_token, refresh_token) VALUES ('Kaspi', '127.0.0.1', 8080, 1, 1, 'kaspi', ?, ?)`)
    .run(...Object.values(terminal));
  // An earlier version of the till has left a terminal's access token in this cache. The till must delete it.
  const oldCache = join(workplace.machine.userDataPath, 'browser', 'Default', 'Cache');
  mkdirSync(oldCache, { recursive: true });
  writeFileSync(join(oldCache, 'answer'), terminal.access_token);
  // Replaced before the till starts, so that its first visit to the page already gets this answer.
  workplace.shop.add({ 'GET /pos': posWithoutCacheRules }, async () => {});
  await workplace.start();
  const { page } = workplace;
  await page.getByText('Подключить по коду').click();
  await page.keyboard.type(workplace.shop.pairingCode());
  await page.getByText('Касса 1').waitFor();

  await page.waitForURL('**/select_cashier.html');
  await page.getByRole('button', { name: 'Айгерим Сулейменова' }).click();
  await page.waitForURL('**/pin.html');
  await page.keyboard.type('0000');
  await page.getByText('Неверный PIN').waitFor();
  // Typed straight after the wrong PIN, so the page must have cleared the four digits by itself.
  await page.keyboard.type('1111');
  await page.waitForURL(`${workplace.shop.url}/pos`);
  expect(await page.evaluate('typeof DesktopBridge')).toBe('object');
  // Makes the page load the terminal before the files are searched.
  await page.evaluate('openTerminalSettings()');
  await page.locator('#terminalSettingsBody').getByText('Kaspi').first().waitFor();
  // A running browser may still hold data in memory, so the files are searched after it has ended.
  await workplace.till.close();

  // Neither the till nor its browser stores a session, a token or a terminal's key in readable form.
  const { id: session } = workplace.shop.db.prepare('SELECT id FROM sessions').get() as { id: string };
  // The access token was also planted in the old cache, so an empty result shows that this file is
  // gone too.
  for (const secret of [session, workplace.shop.settings().token, ...Object.values(terminal)])
    expect(filesContaining(secret)).toEqual([]);
});

test('after a start without the server, only the same cashier can sign in, on the offline page', async () => {
  await workplace.shop.unplug();
  await workplace.start();
  const { page } = workplace;
  await page.getByText('ОФФЛАЙН РЕЖИМ', { exact: true }).waitFor();
  await page.waitForURL('**/select_cashier.html');
  // The other cashiers haven't signed in on this till, so they can't be let in without the server.
  await page.getByText('Недоступен').first().waitFor();
  await page.getByRole('button', { name: 'Айгерим Сулейменова' }).click();
  await page.waitForURL('**/pin.html');
  await page.keyboard.type('1111');
  await page.waitForURL('**/pos_offline.html');
});

test('after a cashier has signed out, neither the cashier’s card nor the settings open the POS page without a PIN', async () => {
  const { page } = workplace;
  const { arriveAt } = workplace.cashier;
  await page.locator('#shiftInfo').getByText('Смена открыта').waitFor();
  await page.getByText('ДОП. ФУНКЦИИ').click();
  await page.getByText('Выход', { exact: true }).click();
  await arriveAt(/select_cashier\.html$/);
  // The connection returns after the sign-out, so the server could not hear of it at the time.
  await workplace.shop.plugIn();

  await page.getByRole('button', { name: 'Айгерим Сулейменова' }).click();
  await page.getByText('Другой кассир').click();
  await page.getByText('Настройки').click();
  await page.getByRole('button', { name: 'Назад' }).waitFor();
  await page.getByText('Проверить подключение').click();
  await page.getByRole('button', { name: 'Касса 1' }).click();
  await arriveAt(/loading\.html$/);
  // Accepts the wrong page too, so that a failure shows at once in the next line instead of as a
  // timeout.
  await arriveAt(/(select_cashier|pos_offline)\.html$/);
  expect(page.url()).toContain('select_cashier');

  // The cashier signed out during the outage, so that session was still open on the server. Now only the new
  // session may be open.
  await workplace.cashier.signIn();
  const selectOpenSessions = workplace.shop.db.prepare('SELECT id FROM sessions WHERE ended_at IS NULL');
  // The old session is ended some time after the connection returns, so the count may be 2 at
  // first.
  await expect.poll(() => selectOpenSessions.all()).toHaveLength(1);
  await page.getByText('ДОП. ФУНКЦИИ').click();
  await page.getByText('Выход', { exact: true }).click();
  await expect.poll(() => selectOpenSessions.all()).toEqual([]);
});
