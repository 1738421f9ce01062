import { defineConfig } from 'vitest/config';
import { nodeSettings } from './tests/node-settings.ts';

export default defineConfig({
  test: {
    include: ['app/**/*.test.ts', 'practice-shop/**/*.test.ts', 'scripts/**/*.test.ts'],
    pool: 'forks',
    ...nodeSettings,
    // The program's own output is useful only if a test has failed.
    silent: 'passed-only',
    // Long, because checking a PIN is slow on purpose, and the computer may be busy.
    testTimeout: 20_000,
    expect: { poll: { timeout: 10_000 } },
  },
});
