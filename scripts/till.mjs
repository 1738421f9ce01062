/** `npm run till` installs what is missing and opens the till for a real shop, without the practice shop. */
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { installRequirements, provideDisplay, root, runCommand } from './setup.mjs';

/**
 * `build/last-build` contains the dates of the source files at the last build. A till starts every morning,
 * so the pages are built only if something has changed.
 */
const lastBuild = join(root, 'build', 'last-build');

/**
 * The dates of all source files. The pages are built if any date is different, and not only if one is newer
 * than the last build: files that were copied or unpacked keep their old dates.
 */
function readFileDates() {
  const sources = ['app', 'scripts'].flatMap((folder) =>
    readdirSync(join(root, folder), { recursive: true }).map((name) => join(folder, name)),
  );
  const dateOf = (path) => statSync(join(root, path), { throwIfNoEntry: false })?.mtimeMs;
  return [join('build', 'renderer'), ...sources].map((path) => `${path} ${dateOf(path)}`).join('\n');
}

installRequirements('browser', 'display');
await provideDisplay();
if (!existsSync(lastBuild) || readFileSync(lastBuild, 'utf8') !== readFileDates()) {
  const failed = await runCommand('node', 'scripts/build.ts');
  if (failed) process.exit(failed);
  writeFileSync(lastBuild, readFileDates());
}
process.exit(await runCommand('node', 'app/start.mjs', ...process.argv.slice(2)));
