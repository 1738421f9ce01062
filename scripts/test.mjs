/** `npm test`: everything that must hold, one check after the other, and a summary. */
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { join, relative } from 'node:path';
import { provideDisplay, root, run, setUp } from './setup.mjs';

const report = join(root, 'build', 'test-report.json');
const vitest =
  'vitest run --passWithNoTests --reporter=default --reporter=json --outputFile.json=build/test-report.json';

const checks = {
  'Format and lint': 'biome check .',
  'Types of the host': 'tsc --noEmit',
  'Types of the pages': 'tsc --noEmit -p app/renderer',
  'Types of the site': 'tsc --noEmit -p app/renderer/site',
  'Types of their tests': 'tsc --noEmit -p app/renderer/tsconfig.tests.json',
  'Unit tests': vitest,
  'Whole program': `${vitest} --config vitest.e2e.config.ts`,
  Windows: 'node scripts/test-windows.mjs',
};

setUp('browser', 'display', 'wine');
await provideDisplay();

const results = [];
for (const [name, command] of Object.entries(checks)) {
  console.log(`\n── ${name}: ${command}`);
  rmSync(report, { force: true });
  const started = Date.now();
  const code = await run(...command.split(' '));
  const seconds = ((Date.now() - started) / 1000).toFixed(1);
  results.push({ name, passed: code === 0, seconds, failedTests: failedTests() });
}

/** Those of the latest check, each with its file. A file that could not begin stands alone. */
function failedTests() {
  if (!existsSync(report)) return [];
  const hasFailed = ({ status }) => status === 'failed';
  return JSON.parse(readFileSync(report, 'utf8'))
    .testResults.filter(hasFailed)
    .flatMap(({ name, assertionResults }) => {
      const tests = assertionResults.filter(hasFailed).map(({ fullName }) => `: ${fullName.trim()}`);
      return (tests.length ? tests : ['']).map((test) => relative(root, name) + test);
    });
}

const failed = results.filter((result) => !result.passed).length;
console.log('\n── Summary');
for (const { name, passed, seconds, failedTests } of results) {
  console.log(`${passed ? '✔' : '✘'} ${name.padEnd(20)} ${seconds.padStart(6)} s`);
  for (const test of failedTests) console.log(`    ${test}`);
}
console.log(`\nChecks: ${results.length - failed} passed, ${failed} failed`);
process.exit(failed ? 1 : 0);
