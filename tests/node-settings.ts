import { join } from 'node:path';

/**
 * Node.js reads TypeScript with WebAssembly, separately in every thread. If many threads start and
 * end, as the tests' databases do, the clean-up of this code sometimes crashes the whole process
 * ("jit_page.has_value()"). So the clean-up is switched off, and the threads read compiled files
 * from a cache.
 */
export const nodeSettings = {
  execArgv: ['--no-wasm-code-gc'],
  env: { NODE_COMPILE_CACHE: join(import.meta.dirname, '../build/test-cache') },
};
