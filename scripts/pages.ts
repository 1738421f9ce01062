import { existsSync } from 'node:fs';
import { appendFile, cp, mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join, relative, resolve, sep } from 'node:path';
import { rolldown } from 'rolldown';
import { iconStyles } from './icons.ts';

const root = resolve(import.meta.dirname, '..');
const source = join(root, 'app', 'renderer');
const posScripts = join(source, 'pos', 'scripts');
export const rendererOutput = join(root, 'build', 'renderer');

/**
 * Every page folder becomes `<page>.html` with `static/js/<page>.js`; every folder of `pos/scripts/`
 * becomes a classic script of the POS page. Answers the names of the files written.
 */
export async function buildPages(output = rendererOutput): Promise<string[]> {
  await rm(output, { recursive: true, force: true });
  await mkdir(join(output, 'static', 'js'), { recursive: true });
  await cp(join(source, 'static'), join(output, 'static'), { recursive: true });
  const icons = await iconStyles(join(source, 'static', 'img', 'icons'));
  await appendFile(join(output, 'static', 'css', 'torvel.css'), icons);
  const written: string[] = [];

  for (const page of await folders(source)) {
    const markup = join(source, page, 'page.html');
    if (!existsSync(markup)) continue;
    await writeFile(join(output, `${page}.html`), await joinFragments(markup));
    written.push(`${page}.html`);
    const script = join(source, page, 'page.ts');
    if (existsSync(script)) written.push(await buildScript(script, page, output));
  }
  for (const name of await folders(posScripts)) {
    const script = join(posScripts, name, 'index.ts');
    if (existsSync(script)) written.push(await buildScript(script, name, output, join(posScripts, name)));
  }
  return written;
}

/** Puts the fragment files named by `<!-- include path -->` in their place; paths count from the file. */
export async function joinFragments(file: string): Promise<string> {
  const text = await readFile(file, 'utf8');
  const parts = text.split(/<!-- include (\S+) -->/);
  for (let at = 1; at < parts.length; at += 2) {
    parts[at] = await joinFragments(resolve(file, '..', parts[at]!));
  }
  return parts.join('');
}

/**
 * A POS script (one with a folder of its own) shares the page's global scope: what its `index.ts` exports
 * becomes a global, and an import from another script's folder is looked up there at the moment of the
 * call, so that a page may lack that script and a later script may replace the function.
 */
async function buildScript(input: string, name: string, output: string, ownFolder?: string): Promise<string> {
  const bundle = await rolldown({
    input,
    platform: 'browser',
    external: (id, importer) => {
      if (!ownFolder || !importer || !id.startsWith('.')) return false;
      const target = resolve(importer, '..', id);
      return target.startsWith(posScripts + sep) && !target.startsWith(ownFolder + sep);
    },
  });
  await bundle.write({
    file: join(output, 'static', 'js', `${name}.js`),
    format: 'iife',
    ...(ownFolder && { name: 'window', extend: true, globals: () => 'window' }),
    esModule: false,
    generatedCode: { symbols: false },
    sourcemap: process.env.TORVEL_SOURCEMAPS === '1',
  });
  await bundle.close();
  return `static/js/${name}.js`;
}

async function folders(path: string): Promise<string[]> {
  if (!existsSync(path)) return [];
  const entries = await readdir(path, { withFileTypes: true });
  return entries
    .filter((entry) => entry.isDirectory())
    .map((entry) => relative(path, join(path, entry.name)));
}
