/** Builds the page half: `npm run build` writes `build/renderer/`, which the till and the shop server serve. */
import { buildPages } from './pages.ts';

const started = performance.now();
const names = await buildPages();
console.log(`${names.length} files in ${Math.round(performance.now() - started)} ms`);
