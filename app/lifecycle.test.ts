import { afterEach, expect, test, vi } from 'vitest';
import { registerQuitHandlers } from './lifecycle.ts';
import { createTestShell } from './shell/test-shell.ts';
import { createTestHost } from './test-host.ts';

afterEach(() => void vi.useRealTimers());

const neverSettle = () => new Promise<never>(() => {});
const succeed = async () => ({ success: true });
const failWithFullDisk = () => Promise.reject(new Error('диск полон'));

/**
 * The number is the second in which the program calls `exit`. If the process hangs even then, `exit` is
 * called again in second 8.
 */
test.each([
  ['nothing hangs', succeed, succeed, 0],
  ['the display never answers', neverSettle, succeed, 2],
  ['the database never closes', succeed, neverSettle, 5],
  ['the database fails', succeed, failWithFullDisk, 0],
  ['all hangs', neverSettle, neverSettle, 7],
])('when %s, the till ends in time', async (_, closeDevices, closeDatabase, seconds) => {
  vi.useFakeTimers({ now: 0 });
  const { shell, desktopState } = createTestShell('');
  const { host } = createTestHost();
  const database = { close: vi.fn(closeDatabase) };
  registerQuitHandlers(
    Object.assign(host, { shell, database, devices: { close: closeDevices } }) as typeof host,
  );
  shell.quit();
  await vi.advanceTimersByTimeAsync(1000);
  shell.quit();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(database.close).toHaveBeenCalledTimes(1);
  expect(desktopState.exits).toEqual([seconds * 1000, 8000]);
});
