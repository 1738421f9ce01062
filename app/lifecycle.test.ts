import { afterEach, expect, test, vi } from 'vitest';
import { watchQuit } from './lifecycle.ts';
import { createTestShell } from './shell/test-shell.ts';
import { createTestHost } from './test-host.ts';

afterEach(() => void vi.useRealTimers());

const hangs = () => new Promise<never>(() => {});
const works = async () => ({ success: true });
const fails = () => Promise.reject(new Error('диск полон'));

/** The process ends at that second; should even that hang, it is ended once more after eight. */
test.each([
  ['nothing hangs', works, works, 0],
  ['the display never answers', hangs, works, 2],
  ['the database never closes', works, hangs, 5],
  ['the database fails', works, fails, 0],
  ['all hangs', hangs, hangs, 7],
])('when %s, the till ends in time', async (_, closeDevices, closeDatabase, seconds) => {
  vi.useFakeTimers({ now: 0 });
  const { shell, seen } = createTestShell('');
  const { host } = createTestHost();
  const database = { close: vi.fn(closeDatabase) };
  watchQuit(Object.assign(host, { shell, database, devices: { close: closeDevices } }) as typeof host);
  shell.quit();
  await vi.advanceTimersByTimeAsync(1000);
  shell.quit();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(database.close).toHaveBeenCalledTimes(1);
  expect(seen.exits).toEqual([seconds * 1000, 8000]);
});
