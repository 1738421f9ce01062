import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['app/**/*.test.ts', 'practice-shop/**/*.test.ts', 'scripts/**/*.test.ts'],
    pool: 'forks',
  },
});
