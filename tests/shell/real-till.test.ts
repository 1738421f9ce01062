import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, mkdtempSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterAll, expect, onTestFinished, test } from 'vitest';
import { windowOf } from '../till.ts';

const testFolder = mkdtempSync(join(tmpdir(), 'real-till-'));
/** A name with all characters that a system or a browser may write differently in an address. */
const tillFolder = join(testFolder, "Касса №1 [new] {a} (b) ^50% #2 & 'c' +=,~@!$`");
const userData = join(testFolder, 'data');
afterAll(() => rmSync(testFolder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 }));

/** Runs `npm run till` as on a shop's computer, until it ends. */
async function runTill(): Promise<{ said: string; code: number }> {
  const till = spawn(process.execPath, [join(tillFolder, 'scripts/till.mjs')], {
    env: { ...process.env, TORVEL_USERDATA: userData, TORVEL_DEBUG_PORT: '0', TORVEL_UPDATE_BASES: '' },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  onTestFinished(() => void till.kill());
  const [said, [code]] = await Promise.all([text(till.stdout), once(till, 'exit')]);
  return { said, code };
}

test('a till for a real shop starts from any folder, and builds its pages only if they have changed', async () => {
  const root = resolve(import.meta.dirname, '../..');
  // The lock file is left out, so that nothing is installed into the linked `node_modules`.
  for (const name of ['app', 'scripts', 'package.json'])
    cpSync(join(root, name), join(tillFolder, name), { recursive: true });
  symlinkSync(join(root, 'node_modules'), join(tillFolder, 'node_modules'), 'junction');

  const first = runTill();
  const page = await windowOf(userData);
  await page.getByRole('button', { name: 'Подключить по коду' }).waitFor();
  // The till can open the next page only if it recognises the address of its own pages.
  await page.waitForFunction('window.DesktopBridge');
  await page.evaluate(`self.isOld = true; void DesktopBridge.navigateTo('setup')`);
  await page.waitForFunction('!self.isOld && self.DesktopBridge');
  const second = await runTill();
  expect(second).toMatchObject({ code: 0, said: expect.not.stringContaining('files in') });
  await page.close();
  expect(await first).toMatchObject({ code: 0, said: expect.stringContaining('files in') });

  // The till must notice a changed file even if its date is old. Files from an archive have old dates.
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
