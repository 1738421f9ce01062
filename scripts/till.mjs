/** `npm run till`: sets the machine up and opens the till alone, for a real shop. */
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { provideDisplay, root, runCommand, setUp } from './setup.mjs';

/** A till starts every morning, so its pages are built only when something has changed. */
const lastBuild = join(root, 'build', 'last-build');

/** An update may bring older dates than that of the last build: files that are copied or unpacked keep theirs. */
function readFileDates() {
  const sources = ['app', 'scripts'].flatMap((folder) =>
    readdirSync(join(root, folder), { recursive: true }).map((name) => join(folder, name)),
  );
  const dateOf = (path) => statSync(join(root, path), { throwIfNoEntry: false })?.mtimeMs;
  return [join('build', 'renderer'), ...sources].map((path) => `${path} ${dateOf(path)}`).join('\n');
}

setUp('browser', 'display');
await provideDisplay();
if (!existsSync(lastBuild) || readFileSync(lastBuild, 'utf8') !== readFileDates()) {
  const failed = await runCommand('node', 'scripts/build.ts');
  if (failed) process.exit(failed);
  writeFileSync(lastBuild, readFileDates());
}
process.exit(await runCommand('node', 'app/start.mjs', ...process.argv.slice(2)));
