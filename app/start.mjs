/**
 * Starts the till. Not TypeScript, for Node.js needs as long to load its reader of types as to start at all, and
 * the browser would wait for that: from the second start on, the files come ready from a cache and the reader is
 * not needed. A file that has changed is read anew; where the folder can't be written, the start is merely slower.
 */
import { enableCompileCache, flushCompileCache } from 'node:module';
import { join } from 'node:path';

// The database's thread and the print helper find it in the environment.
process.env.NODE_COMPILE_CACHE = join(import.meta.dirname, '../build/host-cache');
enableCompileCache();
await import('./main.ts');
// Else it is written at a regular end only, and many a till is simply switched off.
flushCompileCache();
