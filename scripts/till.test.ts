/** The command by which a shop starts its till every morning, in a folder with pages that are quickly built. */
import { spawnSync } from 'node:child_process';
import { cpSync, mkdirSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { expect, test } from 'vitest';
import { testFolder } from '../app/store/test-store.ts';

// A busy machine needs its time for a dozen processes.
test('the till starts with pages as new as the program, and without them not at all', {
  timeout: 60_000,
}, () => {
  const folder = testFolder();
  const write = (name: string, text: string) => writeFileSync(join(folder, name), text);
  // Without a lock file nothing is ever installed into them.
  symlinkSync(resolve('node_modules'), join(folder, 'node_modules'), 'junction');
  for (const name of ['till', 'setup', 'display'])
    cpSync(`scripts/${name}.mjs`, join(folder, 'scripts', `${name}.mjs`));
  mkdirSync(join(folder, 'app/shell'), { recursive: true });
  write('app/shell/browser.ts', 'export const findBrowser = () => "browser"');
  write('app/start.mjs', 'console.log("start", ...process.argv.slice(2)); process.exit(3)');
  write(
    'scripts/build.ts',
    `import { mkdirSync } from 'node:fs';
    console.log('build');
    mkdirSync('build/renderer', { recursive: true });
    process.exit(Number(process.env.BUILD_ENDS));`,
  );

  function till(BUILD_ENDS: string) {
    const env = { ...process.env, DISPLAY: ':0', BUILD_ENDS };
    const options = { cwd: folder, env, encoding: 'utf8' } as const;
    const { stdout, status } = spawnSync('node', ['scripts/till.mjs', '--dev'], options);
    return [...stdout.trim().split('\n'), status];
  }
  expect(till('0')).toEqual(['build', 'start --dev', 3]);
  expect(till('0')).toEqual(['start --dev', 3]);
  const soon = Date.now() / 1000 + 60;
  utimesSync(join(folder, 'app/start.mjs'), soon, soon);
  expect(till('5')).toEqual(['build', 5]);
});
