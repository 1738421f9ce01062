import { spawnSync } from 'node:child_process';
import { join } from 'node:path';

/**
 * Every figure stands beside the bare thing that it can't beat, or beside its aim. Each bench is a program of
 * its own: none has to clear away what another one left in memory.
 */
for (const name of ['store', 'download', 'bridge', 'start', 'scan', 'sale']) {
  const file = join(import.meta.dirname, 'bench', `${name}.ts`);
  const { status } = spawnSync(process.execPath, [file], { stdio: 'inherit' });
  if (status !== 0) process.exitCode = 1;
}
