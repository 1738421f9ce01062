/*
 * Starts, kills and freezes real till processes and checks what a cashier would then find on the
 * screen. The workplace holds the current till, its page and its user data folder, and a process
 * started with the same folder counts as another copy of that till. The tests act through signals,
 * environment variables, files in the folder and the page's bridge. They read the result from exit
 * codes, the log and the window.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import type { Page } from 'playwright-core';
import { expect, test, vi } from 'vitest';
import { startTill, windowOf } from '../till.ts';
import { useWorkplace } from '../use-workplace.ts';

const workplace = useWorkplace();

async function windowState(page: Page): Promise<string> {
  const tools = await page.context().newCDPSession(page);
  const { bounds } = await tools.send('Browser.getWindowForTarget');
  return bounds.windowState!;
}

/** These tests make a process hang with SIGSTOP, which Windows does not have. */
const testUnlessWindows = test.skipIf(process.platform === 'win32');

const waitUntilPasses = (check: () => Promise<void>) => vi.waitFor(check, { timeout: 15_000, interval: 100 });

test('a second copy ends by itself and shows the minimised window of the first copy again', async () => {
  await waitUntilPasses(async () => {
    expect(await workplace.page.evaluate('DesktopBridge.minimizeWindow()')).toEqual({ success: true });
    expect(await windowState(workplace.page)).toBe('minimized');
  });
  const second = spawn(process.execPath, ['app/start.mjs'], {
    env: { ...process.env, TORVEL_USERDATA: workplace.machine.userDataPath },
    stdio: 'ignore',
  });
  expect(await once(second, 'exit')).toEqual([0, null]);
  await waitUntilPasses(async () => expect(await windowState(workplace.page)).toBe('fullscreen'));
});

test.skipIf(process.platform === 'win32')('other users of this computer can’t read the till’s files', () => {
  const modes = ['till.pid', 'browser'].map(
    (name) => statSync(join(workplace.machine.userDataPath, name)).mode,
  );
  // The mask keeps the bits for the group and for others: mode 0o600 gives 0, but 0o644 gives
  // 0o044 and fails.
  expect(modes.map((mode) => mode & 0o077)).toEqual([0, 0]);
});

testUnlessWindows('a killed till starts again immediately, though its browser is slow to end', async () => {
  const tools = await workplace.page.context().browser()!.newBrowserCDPSession();
  const { processInfo } = await tools.send('SystemInfo.getProcessInfo');
  const browserPid = processInfo.find(({ type }) => type === 'browser')!.id;
  // A stopped browser cannot react to the loss of its till. For two seconds the new start can
  // therefore meet a browser of the old till that still exists.
  process.kill(browserPid, 'SIGSTOP');
  setTimeout(() => process.kill(browserPid, 'SIGCONT'), 2000);
  await workplace.till.kill();
  await workplace.start();
  await workplace.page.getByText('Настройка подключения').waitFor();
});

testUnlessWindows(
  'a second start beside a copy that hangs says so, and takes its place when asked to',
  async () => {
    const hanging = workplace.till.process;
    const killed = once(hanging, 'exit');
    hanging.kill('SIGSTOP');
    // Not awaited yet, because this start goes on only after the button in the notice is pressed.
    const second = startTill(workplace.machine);
    try {
      const notice = await windowOf(workplace.machine.userDataPath, undefined, 'browser-notice');
      await notice.getByText('Касса уже запущена, но не отвечает').waitFor();
      await notice.waitForFunction('window.DesktopBridge');
      await notice.getByRole('button', { name: 'Перезапустить кассу' }).click();
      // A stopped process does not act on gentler signals, so only SIGKILL can end it.
      expect(await killed).toEqual([null, 'SIGKILL']);
      await waitUntilPasses(async () => expect(notice.isClosed()).toBe(true));
    } finally {
      // Also ends the frozen process if a step above has failed. After a success it is already
      // gone, and the call does nothing.
      hanging.kill('SIGKILL');
    }
    workplace.till = await second;
    await workplace.page.getByText('Настройка подключения').waitFor();
  },
);

test('an unhandled error leaves the window open', async () => {
  await workplace.till.kill();
  // Node.js runs this module before the till. The check for the main thread keeps worker threads,
  // which get the same option, from failing too. The code is percent-encoded because NODE_OPTIONS
  // is split at spaces.
  const failingImport = `import { isMainThread } from 'node:worker_threads';
    if (isMainThread) setTimeout(() => Promise.reject(new Error('nobody waits')), 500)`;
  await workplace.start({
    NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(failingImport)}`,
  });
  const log = join(workplace.machine.userDataPath, 'till.log');
  await waitUntilPasses(async () => expect(readFileSync(log, 'utf8')).toContain('nobody waits'));
  await workplace.page.getByText('Настройка подключения').waitFor();
  expect(workplace.till.process.exitCode).toBeNull();
});

test('a restart keeps what the page has stored, and removes the pages of another version', async () => {
  const { userDataPath } = workplace.machine;
  const installed = join(userDataPath, 'renderer-override');
  mkdirSync(installed);
  writeFileSync(join(installed, 'setup.html'), 'Страница версии 3.1.3');
  writeFileSync(join(userDataPath, 'renderer-version.json'), '{"version":"3.1.3-r7","app_version":"3.1.3"}');
  // The old port file is removed so that windowOf below waits for the restarted browser and does
  // not find the old port.
  rmSync(join(userDataPath, 'browser', 'DevToolsActivePort'));
  const ended = once(workplace.till.process, 'exit');
  const storeAndRestart = `localStorage.setItem('last', 'word'); void DesktopBridge.restartApp()`;
  // The restart may take the page away before evaluate gets its answer, so a rejection here is
  // expected.
  await workplace.page.evaluate(storeAndRestart).catch(() => {});
  expect(await ended).toEqual([0, null]);
  const page = await windowOf(userDataPath);
  await page.getByText('Настройка подключения').waitFor();
  expect(await page.evaluate(`localStorage.getItem('last')`)).toBe('word');
  expect(existsSync(installed)).toBe(false);
  await page.close();
});

test('a browser that ends immediately is tried twice, then the till reports it in one line', async () => {
  const env = {
    ...process.env,
    TORVEL_USERDATA: join(workplace.machine.userDataPath, 'other'),
    // Node.js in place of a browser. It starts, but ends with an error, like a browser without its libraries.
    TORVEL_BROWSER: process.execPath,
    TORVEL_BROWSER_LOG: '1',
  };
  const till = spawn(process.execPath, ['app/start.mjs'], { env, stdio: ['ignore', 'ignore', 'pipe'] });
  // Both are awaited together, because reading to the end first could miss the exit event.
  const [said, [code]] = await Promise.all([text(till.stderr), once(till, 'exit')]);
  const lines = said.trimEnd().split(/\r?\n/);
  // 9 is the exit code of Node.js for an invalid option. pop also takes the till's own line off
  // the list, so the checks below see only the browser's output.
  expect(lines.pop()).toMatch(/^The till has no window\. .+exit code 9/);
  expect(lines.filter((line) => line.includes('bad option: --app='))).toHaveLength(2);
  expect(lines.filter((line) => !line.includes('bad option'))).toEqual([]);
  expect(code).toBe(1);
});
