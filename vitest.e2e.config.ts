import { availableParallelism } from 'node:os';
import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';
import { hasVirtualDisplays } from './scripts/display.mjs';
import { nodeSettings } from './tests/node-settings.ts';

// These limits are long, so that a test does not fail only because the computer is busy.
const usual = {
  pool: 'forks',
  ...nodeSettings,
  testTimeout: 120_000,
  hookTimeout: 120_000,
  // The summary of `npm test` names each test that passed only on the second try.
  retry: 1,
  expect: { poll: { timeout: 15_000 } },
} as const;
const cores = availableParallelism();

// The practice shop's time zone. In another one, today's date can be another day than the shop's.
process.env.TZ = 'Asia/Almaty';

/**
 * Vitest starts the largest files first, so that none runs on alone at the end. This file is small, but takes
 * more than a minute, because another file contains its many cases.
 */
class WindowInputFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const sorted = await super.sort(files);
    const at = sorted.findIndex(({ moduleId }) => moduleId.endsWith('/window-input.test.ts'));
    return at < 0 ? sorted : [sorted[at]!, ...sorted.toSpliced(at, 1)];
  }
}

/** The tests in a real browser. `--project pages` or `--project window` runs only one of the two parts. */
export default defineConfig({
  test: {
    globalSetup: 'tests/built-pages.ts',
    silent: 'passed-only',
    sequence: { sequencer: WindowInputFirst },
    projects: [
      {
        test: {
          ...usual,
          name: 'pages',
          include: ['tests/{pages,pos,site}/**/*.test.ts'],
          maxWorkers: Math.max(1, cores - 1),
          sequence: { groupOrder: 0 },
        },
      },
      {
        // Tests of the whole program in its real window. Without virtual displays, the test files run one
        // after the other.
        test: {
          ...usual,
          name: 'window',
          include: ['tests/**/*.test.ts'],
          exclude: ['tests/{pages,pos,site}/**'],
          ...(hasVirtualDisplays()
            ? { setupFiles: ['tests/own-display.ts'], maxWorkers: Math.ceil(cores * 0.75) }
            : { maxWorkers: 1 }),
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
