/** `npm start`: sets the machine up, then opens the till beside a practice shop. */
import { spawn } from 'node:child_process';
import { provideDisplay, root, setUp, toolsEnv } from './setup.mjs';

setUp('browser', 'display');
await provideDisplay();

const program = spawn('node', ['scripts/practice.ts', ...process.argv.slice(2)], {
  cwd: root,
  env: toolsEnv,
  stdio: 'inherit',
});
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => program.kill(signal));
program.on('exit', (code) => process.exit(code ?? 1));
