/**
 * Installs the pages from a download server, and kills its own process before one of the steps that change
 * the disk. The last argument is the number of that step.
 */
import fs from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import type { MainWindow } from '../host.ts';
import { createHttp } from '../server/http.ts';
import { pageHandlers } from './pages.ts';

const [userDataPath = '', base = '', last] = process.argv.slice(2);
let stepCount = 0;

function dieBeforeLastStep<Module extends object>(module: Module, ...names: (keyof Module)[]): void {
  for (const name of names) {
    const step = module[name] as (...args: unknown[]) => unknown;
    module[name] = ((...args: unknown[]) => {
      if (++stepCount === Number(last)) process.kill(process.pid, 'SIGKILL');
      return step(...args);
    }) as Module[keyof Module];
  }
}

const http = createHttp({} as Parameters<typeof createHttp>[0]);
const window = { push() {} } as Partial<MainWindow> as MainWindow;
const ask = pageHandlers({ version: '3.1.4', http, window }, { bases: [base], userDataPath });
const { url = '', latestVersion = '' } = await ask['check-renderer-update']();

dieBeforeLastStep(fs, 'renameSync', 'writeFileSync', 'createWriteStream');
dieBeforeLastStep(fs.promises, 'open', 'rm');
syncBuiltinESMExports();
process.exit((await ask['download-renderer-update'](url, latestVersion)).success ? 0 : 1);
