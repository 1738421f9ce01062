/**
 * `node scripts/run.mjs [--window] [--pages] COMMAND` runs a command with the project's own Node.js and
 * tools. If they are missing, it installs them first. `--window` also provides a browser and a display.
 * `--pages` builds the pages first.
 */
import { installRequirements, provideDisplay, runCommand } from './setup.mjs';

const words = process.argv.slice(2);
const commandAt = words.findIndex((word) => !word.startsWith('--'));
const options = words.slice(0, commandAt);

installRequirements(...(options.includes('--window') ? ['browser', 'display'] : []));
if (options.includes('--window')) await provideDisplay();
const failed = options.includes('--pages') && (await runCommand('node', 'scripts/build.ts'));
process.exit(failed || (await runCommand(...words.slice(commandAt))));
