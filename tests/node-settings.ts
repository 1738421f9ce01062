import { join } from 'node:path';

/**
 * Node.js reads TypeScript with WebAssembly, in every thread anew. Where many threads come and go, as the tests'
 * databases do, its clearing away of that code now and then ends the whole process ("jit_page.has_value()").
 * So nothing is cleared away, and the threads take their files from the cache.
 */
export const nodeSettings = {
  execArgv: ['--no-wasm-code-gc'],
  env: { NODE_COMPILE_CACHE: join(import.meta.dirname, '../build/test-cache') },
};
