/** The real till takes new pages and a new program from the practice update server. */
import { once } from 'node:events';
import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { useWorkplace } from '../use-workplace.ts';

const workplace = useWorkplace({ counter: true, till: 'signed in' });

const waitForText = (text: string | RegExp) => workplace.page.getByText(text).first().waitFor();
/**
 * The release is written on the page by a style rule. Reading it fails while the page is being
 * replaced, and the empty text lets the poll try again.
 */
const releaseLabel = () =>
  workplace.page.evaluate<string>(`getComputedStyle(document.body, '::after').content`).catch(() => '');

async function touchButton(name: string): Promise<void> {
  // With a key press between them, two touches never count as a double touch.
  await workplace.page.keyboard.press('Shift');
  await workplace.page.getByRole('button', { name }).last().click();
}

test('the header’s button loads the server’s new pages, and the next start installs the till’s own, even after a killed start', async () => {
  workplace.counter.updates.release('pages');
  // Asks for the check directly instead of waiting for the till to make it.
  await workplace.page.evaluate('checkPosStaticVersion()');
  await workplace.page.locator('#posReloadBtn.has-update').click();
  await expect.poll(releaseLabel, { timeout: 15_000 }).toContain('выпуск 1');

  await workplace.till.close();
  workplace.counter.updates.channel.line = { stallAt: 100_000 };
  await workplace.start();
  await waitForText('Обновление интерфейса (');
  // Once the file exists, the download has begun, so the kill leaves something behind that the
  // next start has to cope with.
  await expect
    .poll(() => existsSync(join(workplace.machine.userDataPath, 'renderer-bundle.zip')), { timeout: 15_000 })
    .toBe(true);
  await workplace.till.kill();

  // Without this, the next download would stall as well.
  workplace.counter.updates.channel.line = {};
  await workplace.start();
  await workplace.cashier.arriveAt(/renderer-override\/select_cashier\.html$/);
  await expect.poll(releaseLabel, { timeout: 15_000 }).toContain('выпуск 1');
  // Signing in without the shop opens the offline page, which must come from the new pages too.
  await workplace.shop.unplug();
  await workplace.cashier.signIn();
  expect(workplace.page.url()).toMatch(/renderer-override\/pos_offline\.html$/);
  await workplace.shop.plugIn();
}, 120_000);

test('a new program is downloaded, also after a broken download, and its installer ends the till', async () => {
  await workplace.till.close();
  workplace.counter.updates.release('program');
  const opened = join(workplace.machine.userDataPath, 'opened.exe');
  // Stands in for running the installer. Node copies the file named by the argument that the till
  // adds, so the copy proves that the installer was opened.
  const opener = [process.execPath, '-e', `fs.copyFileSync(process.argv[1], ${JSON.stringify(opened)})`];
  await workplace.start({ TORVEL_OPENER: JSON.stringify(opener) });
  await workplace.cashier.signIn();
  await waitForText(/^Доступно обновление/);

  workplace.counter.updates.channel.line = { cutAt: 5_000_000 };
  await touchButton('ДОП. ФУНКЦИИ');
  await touchButton('Проверить версию кассы');
  await touchButton('Скачать и установить');
  await waitForText('Файл скачан не полностью');
  workplace.counter.updates.channel.line = {};
  await touchButton('Повторить');
  await touchButton('Скачать и установить');
  await waitForText('Обновление скачано!');
  // The range must not start at 0, so the second attempt has continued the broken download instead
  // of starting over.
  expect(workplace.counter.updates.channel.requests.at(-1)?.range).toMatch(/^bytes=[1-9]/);
  expect(readdirSync(join(workplace.machine.userDataPath, 'downloads'))).toEqual([
    expect.stringMatching(/x64\.exe$/),
  ]);

  // Listen before the touch, because the till may exit before a later listener is in place.
  const ended = once(workplace.till.process, 'exit');
  await touchButton('Установить сейчас');
  // The first value of the exit event is the exit code, and 0 means that the till ended normally.
  expect([(await ended)[0], existsSync(opened)]).toEqual([0, true]);
}, 120_000);
