import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';

/**
 * `npm run bench` runs all benchmarks, `npm run bench -- start scan` only these two. Each result is compared
 * with an aim, or with the same work without the till, which can't be faster. Each benchmark is a program of
 * its own, so that it does not inherit used memory from another one.
 */
const BENCHES = [
  'store',
  'download',
  'bridge',
  'start',
  'scan',
  'quick',
  'sale',
  'history',
  'print',
  'direct-print',
];
const LIMIT_MINUTES = 10;
const onWindows = process.platform === 'win32';

let endBench = () => {};
process.on('exit', () => endBench());
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => process.exit(1));

for (const name of process.argv.length > 2 ? process.argv.slice(2) : BENCHES) {
  const file = join(import.meta.dirname, 'bench', `${name}.ts`);
  const bench = spawn(process.execPath, [file], {
    stdio: ['ignore', 'inherit', 'inherit'],
    detached: !onWindows,
  });
  endBench = () => killWithChildren(bench.pid!);
  const limit = setTimeout(() => {
    console.log(`✗ ${name}: no end after ${LIMIT_MINUTES} minutes`);
    endBench();
  }, LIMIT_MINUTES * 60_000);
  const [status] = await once(bench, 'exit');
  clearTimeout(limit);
  endBench = () => {};
  if (status !== 0) {
    process.exitCode = 1;
    if (!onWindows) killWithChildren(bench.pid!);
  }
}

/** Also ends the till and the browser of a benchmark that has failed. They would slow the next benchmark. */
function killWithChildren(pid: number): void {
  try {
    if (onWindows) spawnSync('taskkill', ['/pid', String(pid), '/t', '/f']);
    else process.kill(-pid, 'SIGKILL');
  } catch {
    // No process is left.
  }
}
