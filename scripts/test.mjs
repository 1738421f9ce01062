/** `npm test` runs all checks one after the other, and prints a summary. */
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { basename, join, relative } from 'node:path';
import { installRequirements, provideDisplay, root, runCommand } from './setup.mjs';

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

installRequirements('browser', 'display', 'wine');
await provideDisplay();

const results = [];
for (const [name, command] of Object.entries(checks)) {
  console.log(`\n── ${name}: ${command}`);
  rmSync(report, { force: true });
  const started = Date.now();
  const code = await runCommand(...command.split(' '));
  const seconds = ((Date.now() - started) / 1000).toFixed(1);
  results.push({ name, passed: code === 0, seconds, tests: listFailedAndRetriedTests() });
}

/** The tests of the latest check that have failed, and those that have passed only on the second try. */
function listFailedAndRetriedTests() {
  if (!existsSync(report)) return [];
  return JSON.parse(readFileSync(report, 'utf8')).testResults.flatMap(
    ({ name, status, assertionResults }) => {
      const file = relative(root, name);
      const failed = assertionResults.filter((test) => test.status === 'failed');
      // Vitest keeps the errors of the first try when the second try passes.
      const retried = assertionResults.filter(
        (test) => test.status === 'passed' && test.failureMessages.length,
      );
      return [
        // A file can also fail outside its tests, for example while it is loaded.
        ...(status === 'failed' && failed.length === 0 ? [file] : []),
        ...failed.map((test) => `${file}: ${test.fullName.trim()}`),
        ...retried.map(
          (test) => `${file}: ${test.fullName.trim()}\n${describeFirstTry(test, basename(name))}`,
        ),
      ];
    },
  );
}

function describeFirstTry({ failureMessages: [error] }, fileName) {
  const [message, ...stack] = error.split('\n');
  const place = stack.find((line) => line.includes(fileName))?.trim() ?? '';
  return `      passed on the second try. The first try failed: ${message} ${place}`;
}

const failed = results.filter((result) => !result.passed).length;
console.log('\n── Summary');
for (const { name, passed, seconds, tests } of results) {
  console.log(`${passed ? '✔' : '✘'} ${name.padEnd(20)} ${seconds.padStart(6)} s`);
  for (const test of tests) console.log(`    ${test}`);
}
console.log(`\nChecks: ${results.length - failed} passed, ${failed} failed`);
process.exit(failed ? 1 : 0);
