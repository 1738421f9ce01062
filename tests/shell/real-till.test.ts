import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, mkdtempSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterAll, expect, onTestFinished, test } from 'vitest';
import { windowOf } from '../till.ts';

const testFolder = mkdtempSync(join(tmpdir(), 'real-till-'));
/** All that a system and a browser may write in another way in an address. */
const tillFolder = join(testFolder, "Касса №1 [new] {a} (b) ^50% #2 & 'c' +=,~@!$`");
const userData = join(testFolder, 'data');
afterAll(() => rmSync(testFolder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 }));

/** `npm run till` as on a shop's computer, up to its end. */
async function runTill(): Promise<{ said: string; code: number }> {
  const till = spawn(process.execPath, [join(tillFolder, 'scripts/till.mjs')], {
    env: { ...process.env, TORVEL_USERDATA: userData, TORVEL_DEBUG_PORT: '0', TORVEL_UPDATE_BASES: '' },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  onTestFinished(() => void till.kill());
  const [said, [code]] = await Promise.all([text(till.stdout), once(till, 'exit')]);
  return { said, code };
}

test('a till for a real shop starts from any folder, and builds its pages when they have changed', async () => {
  const root = resolve(import.meta.dirname, '../..');
  // Without a lock file nothing is ever installed into the tools of this folder.
  for (const name of ['app', 'scripts', 'package.json'])
    cpSync(join(root, name), join(tillFolder, name), { recursive: true });
  symlinkSync(join(root, 'node_modules'), join(tillFolder, 'node_modules'), 'junction');

  const first = runTill();
  const page = await windowOf(userData);
  await page.getByRole('button', { name: 'Подключить по коду' }).waitFor();
  // Only where the till knows its own address does it get from one page to the next.
  await page.waitForFunction('window.DesktopBridge');
  await page.evaluate(`self.isOld = true; void DesktopBridge.navigateTo('setup')`);
  await page.waitForFunction('!self.isOld && self.DesktopBridge');
  const second = await runTill();
  expect(second).toMatchObject({ code: 0, said: expect.not.stringContaining('files in') });
  await page.close();
  expect(await first).toMatchObject({ code: 0, said: expect.stringContaining('files in') });

  // As an archive brings it: newer, with an older date.
  const changed = join(tillFolder, 'app/renderer/setup/page.html');
  writeFileSync(changed, 'Новая страница');
  utimesSync(changed, 0, 0);
  rmSync(join(userData, 'browser', 'DevToolsActivePort'), { force: true });
  const third = runTill();
  const renewed = await windowOf(userData);
  await renewed.getByText('Новая страница').waitFor();
  await renewed.close();
  expect((await third).code).toBe(0);

  writeFileSync(join(tillFolder, 'scripts/build.ts'), 'process.exit(5)');
  expect((await runTill()).code, 'no till opens with half of its pages').toBe(5);
});
