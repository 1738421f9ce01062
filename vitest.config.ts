import { defineConfig } from 'vitest/config';
import { nodeSettings } from './tests/node-settings.ts';

export default defineConfig({
  test: {
    include: ['app/**/*.test.ts', 'practice-shop/**/*.test.ts', 'scripts/**/*.test.ts'],
    pool: 'forks',
    ...nodeSettings,
    // What the program itself says is of use only where a test has failed.
    silent: 'passed-only',
    // Checking a PIN takes long on purpose, and a busy machine is no fault.
    testTimeout: 20_000,
    expect: { poll: { timeout: 10_000 } },
  },
});
