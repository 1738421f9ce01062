/** `npm run bench`, or `npm run bench -- start scan`: sets the machine up, builds the pages and measures. */
import { provideDisplay, run, setUp } from './setup.mjs';

setUp('browser', 'display');
await provideDisplay();
const built = await run('node', 'scripts/build.ts');
process.exit(built || (await run('node', 'scripts/bench.ts', ...process.argv.slice(2))));
