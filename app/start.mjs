/**
 * Starts the till. This file is not TypeScript, because Node.js would first load its support for TypeScript.
 * That takes as long as the start of Node.js itself, and the browser would have to wait. Instead, this file
 * turns on a cache for the compiled code of the other files. From the second start on, only changed files are
 * compiled again. If the cache can't be written, the start is only slower.
 */
import { enableCompileCache, flushCompileCache } from 'node:module';
import { join } from 'node:path';

// An environment variable, so that the database's thread and the print helper use the cache, too.
process.env.NODE_COMPILE_CACHE = join(import.meta.dirname, '../build/host-cache');
enableCompileCache();
await import('./main.ts');
// Write the cache now. Otherwise Node.js writes it only when the program ends normally, but many tills are
// simply switched off.
flushCompileCache();
