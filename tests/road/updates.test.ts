/** The real till against the practice channel: new pages and a new program, each from its notice to its end. */
import { once } from 'node:events';
import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { useWorkplace } from '../use-workplace.ts';

const place = useWorkplace({ counter: true, till: 'signed in' });

const sees = (text: string | RegExp) => place.page.getByText(text).first().waitFor();
const label = () =>
  place.page.evaluate<string>(`getComputedStyle(document.body, '::after').content`).catch(() => '');

async function touch(name: string): Promise<void> {
  // With a key between them, two touches are never one double touch.
  await place.page.keyboard.press('Shift');
  await place.page.getByRole('button', { name }).last().click();
}

test('new pages: the server’s by the key in the header, the till’s own at a start, after one that was killed', async () => {
  place.counter.updates.release('pages');
  await place.page.evaluate('checkPosStaticVersion()');
  await place.page.locator('#posReloadBtn.has-update').click();
  await expect.poll(label, { timeout: 15_000 }).toContain('выпуск 1');

  await place.till.close();
  place.counter.updates.channel.line = { stallAt: 100_000 };
  await place.start();
  await sees('Обновление интерфейса (');
  await expect
    .poll(() => existsSync(join(place.machine.userDataPath, 'renderer-bundle.zip')), { timeout: 15_000 })
    .toBe(true);
  await place.till.kill();

  place.counter.updates.channel.line = {};
  await place.start();
  await place.cashier.arriveAt(/renderer-override\/select_cashier\.html$/);
  await expect.poll(label, { timeout: 15_000 }).toContain('выпуск 1');
  await place.shop.unplug();
  await place.cashier.signIn();
  expect(place.page.url()).toMatch(/renderer-override\/pos_offline\.html$/);
  await place.shop.plugIn();
}, 120_000);

test('a new program: the notice, a download that is cut and goes on, and the installer that ends the till', async () => {
  await place.till.close();
  place.counter.updates.release('program');
  const opened = join(place.machine.userDataPath, 'opened.exe');
  const opener = [process.execPath, '-e', `fs.copyFileSync(process.argv[1], ${JSON.stringify(opened)})`];
  await place.start({ TORVEL_OPENER: JSON.stringify(opener) });
  await place.cashier.signIn();
  await sees(/^Доступно обновление/);

  place.counter.updates.channel.line = { cutAt: 5_000_000 };
  await touch('ДОП. ФУНКЦИИ');
  await touch('Проверить версию кассы');
  await touch('Скачать и установить');
  await sees('Файл скачан не полностью');
  place.counter.updates.channel.line = {};
  await touch('Повторить');
  await touch('Скачать и установить');
  await sees('Обновление скачано!');
  expect(place.counter.updates.channel.requests.at(-1)?.range).toMatch(/^bytes=[1-9]/);
  expect(readdirSync(join(place.machine.userDataPath, 'downloads'))).toEqual([
    expect.stringMatching(/x64\.exe$/),
  ]);

  const ended = once(place.till.process, 'exit');
  await touch('Установить сейчас');
  expect([(await ended)[0], existsSync(opened)]).toEqual([0, true]);
}, 120_000);
