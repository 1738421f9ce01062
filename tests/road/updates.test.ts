/** The real till against the practice channel: new pages and a new program, each from its notice to its end. */
import { once } from 'node:events';
import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Counter, openCounter } from '../../practice-shop/counter/counter.ts';
import { createShop, type Shop } from '../../practice-shop/server.ts';
import { type Machine, newMachine, startTill, type Till } from '../till.ts';
import { cashierAt } from './cashier.ts';

let shop: Shop;
let counter: Counter;
let machine: Machine;
let till: Till;

beforeAll(async () => {
  shop = await createShop();
  counter = await openCounter(shop);
  machine = await newMachine(shop, counter);
  till = await startTill(machine);
  await cashierAt(till.page).pair(shop);
  await signIn();
});

afterAll(async () => {
  await till?.kill();
  await shop?.close();
  machine?.remove();
});

const signIn = () => cashierAt(till.page).signIn('Айгерим', '1111');
const sees = (text: string | RegExp) => till.page.getByText(text).first().waitFor();
const label = () =>
  till.page.evaluate<string>(`getComputedStyle(document.body, '::after').content`).catch(() => '');

async function touch(name: string): Promise<void> {
  // With a key between them, two touches are never one double touch.
  await till.page.keyboard.press('Shift');
  await till.page.getByRole('button', { name }).last().click();
}

test('new pages: the server’s by the key in the header, the till’s own at a start, after one that was killed', async () => {
  counter.updates.release('pages');
  await till.page.evaluate('checkPosStaticVersion()');
  await till.page.locator('#posReloadBtn.has-update').click();
  await expect.poll(label, { timeout: 15_000 }).toContain('выпуск 1');

  await till.close();
  counter.updates.channel.line = { stallAt: 100_000 };
  till = await startTill(machine);
  await sees('Обновление интерфейса (');
  await expect
    .poll(() => existsSync(join(machine.userDataPath, 'renderer-bundle.zip')), { timeout: 15_000 })
    .toBe(true);
  await till.kill();

  counter.updates.channel.line = {};
  till = await startTill(machine);
  await cashierAt(till.page).arriveAt(/renderer-override\/select_cashier\.html$/);
  await expect.poll(label, { timeout: 15_000 }).toContain('выпуск 1');
  await shop.unplug();
  await signIn();
  expect(till.page.url()).toMatch(/renderer-override\/pos_offline\.html$/);
  await shop.plugIn();
}, 120_000);

test('a new program: the notice, a download that is cut and goes on, and the installer that ends the till', async () => {
  await till.close();
  counter.updates.release('program');
  const opened = join(machine.userDataPath, 'opened.exe');
  const opener = [process.execPath, '-e', `fs.copyFileSync(process.argv[1], ${JSON.stringify(opened)})`];
  till = await startTill({ ...machine, env: { ...machine.env, TORVEL_OPENER: JSON.stringify(opener) } });
  await signIn();
  await sees(/^Доступно обновление/);

  counter.updates.channel.line = { cutAt: 5_000_000 };
  await touch('ДОП. ФУНКЦИИ');
  await touch('Проверить версию кассы');
  await touch('Скачать и установить');
  await sees('Файл скачан не полностью');
  counter.updates.channel.line = {};
  await touch('Повторить');
  await touch('Скачать и установить');
  await sees('Обновление скачано!');
  expect(counter.updates.channel.requests.at(-1)?.range).toMatch(/^bytes=[1-9]/);
  expect(readdirSync(join(machine.userDataPath, 'downloads'))).toEqual([expect.stringMatching(/x64\.exe$/)]);

  const ended = once(till.process, 'exit');
  await touch('Установить сейчас');
  expect([(await ended)[0], existsSync(opened)]).toEqual([0, true]);
}, 120_000);
