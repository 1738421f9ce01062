/** `npm run till`: sets the machine up and opens the till alone, for a real shop. */
import { readdirSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { provideDisplay, root, run, setUp } from './setup.mjs';

/** A till starts every morning, so its pages are built only when something has changed. */
const lastBuild = join(root, 'build', 'last-build');
const sources = ['app', 'scripts'].map((folder) => join(root, folder));

function isBuilt() {
  const files = sources.flatMap((folder) =>
    readdirSync(folder, { recursive: true }).map((name) => join(folder, name)),
  );
  const changedAt = (path) => statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? Number.POSITIVE_INFINITY;
  const builtAt = statSync(lastBuild, { throwIfNoEntry: false })?.mtimeMs ?? 0;
  return [join(root, 'build', 'renderer'), ...files].every((path) => changedAt(path) <= builtAt);
}

setUp('browser', 'display');
await provideDisplay();
if (!isBuilt()) {
  const failed = await run('node', 'scripts/build.ts');
  if (failed) process.exit(failed);
  writeFileSync(lastBuild, '');
}
process.exit(await run('node', 'app/start.mjs', ...process.argv.slice(2)));
