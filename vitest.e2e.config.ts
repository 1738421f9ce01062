import { defineConfig } from 'vitest/config';

const usual = { pool: 'forks', testTimeout: 60_000, hookTimeout: 60_000 } as const;

/** The tests in a real browser: `--project pages` or `--project window` runs one half. */
export default defineConfig({
  test: {
    projects: [
      {
        test: {
          ...usual,
          name: 'pages',
          include: ['tests/{pages,pos}/**/*.test.ts'],
          maxWorkers: 4,
          sequence: { groupOrder: 0 },
        },
      },
      {
        // The whole program in its window. One at a time: the windows would take the focus from each other.
        test: {
          ...usual,
          name: 'window',
          include: ['tests/**/*.test.ts'],
          exclude: ['tests/{pages,pos}/**'],
          maxWorkers: 1,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
