import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';

/**
 * `npm run bench`, or `npm run bench -- start scan` for some of it.
 * Every figure stands beside the bare thing that it can't beat, or beside its aim. Each bench is a program of
 * its own: none has to clear away what another one left in memory.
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

/** A till or a browser that a broken bench left behind would slow the next one. */
function killWithChildren(pid: number): void {
  try {
    if (onWindows) spawnSync('taskkill', ['/pid', String(pid), '/t', '/f']);
    else process.kill(-pid, 'SIGKILL');
  } catch {
    // It left nothing.
  }
}
