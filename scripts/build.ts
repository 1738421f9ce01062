/**
 * `npm run build` builds the pages into `build/renderer/`. The till and the practice shop's server use them
 * from there. The host is not built: Node.js runs its TypeScript directly.
 */
import { buildPages } from './pages.ts';

const started = performance.now();
const names = await buildPages();
console.log(`${names.length} files in ${Math.round(performance.now() - started)} ms`);
