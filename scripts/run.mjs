/**
 * `node scripts/run.mjs [--window] [--pages] COMMAND`: runs a command with the project's own Node.js and tools, which
 * a fresh clone gets first. For a window it also brings a browser and a display; its pages are built anew.
 */
import { provideDisplay, run, setUp } from './setup.mjs';

const words = process.argv.slice(2);
const first = words.findIndex((word) => !word.startsWith('--'));
const needs = words.slice(0, first);

setUp(...(needs.includes('--window') ? ['browser', 'display'] : []));
if (needs.includes('--window')) await provideDisplay();
const failed = needs.includes('--pages') && (await run('node', 'scripts/build.ts'));
process.exit(failed || (await run(...words.slice(first))));
