/** `npm test`: everything that must hold, one check after the other, and a summary. */
import { provideDisplay, run, setUp } from './setup.mjs';

const checks = {
  'Format and lint': 'biome check .',
  'Types of the host': 'tsc --noEmit',
  'Types of the pages': 'tsc --noEmit -p app/renderer',
  'Types of the site': 'tsc --noEmit -p app/renderer/site',
  'Types of their tests': 'tsc --noEmit -p app/renderer/tsconfig.tests.json',
  'Unit tests': 'vitest run --passWithNoTests',
  'Whole program': 'vitest run --passWithNoTests --config vitest.e2e.config.ts',
  Windows: 'node scripts/test-windows.mjs',
};

setUp('browser', 'display', 'wine');
await provideDisplay();

const results = [];
for (const [name, command] of Object.entries(checks)) {
  console.log(`\n── ${name}: ${command}`);
  const started = Date.now();
  const code = await run(...command.split(' '));
  results.push({ name, passed: code === 0, seconds: ((Date.now() - started) / 1000).toFixed(1) });
}

const failed = results.filter((result) => !result.passed).length;
console.log('\n── Summary');
for (const { name, passed, seconds } of results) {
  console.log(`${passed ? '✔' : '✘'} ${name.padEnd(20)} ${seconds.padStart(6)} s`);
}
console.log(`\nChecks: ${results.length - failed} passed, ${failed} failed`);
process.exit(failed ? 1 : 0);
