/** `npm start`: sets the machine up, then opens the till beside a practice shop. */
import { provideDisplay, run, setUp } from './setup.mjs';

setUp('browser', 'display');
await provideDisplay();
process.exit(await run('node', 'scripts/practice.ts', ...process.argv.slice(2)));
