import { existsSync, readFileSync } from 'node:fs';
import { appendFile, cp, mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join, relative, resolve, sep } from 'node:path';
import { rolldown } from 'rolldown';
import { posScripts } from '../app/renderer/pos/script-order.ts';
import { BUILT_IN_PAGES } from '../app/shell/page-files.ts';
import { iconStyles } from './icons.ts';

const root = resolve(import.meta.dirname, '..');
const source = join(root, 'app', 'renderer');
const posFolder = join(source, 'pos', 'scripts');
const siteFolder = join(source, 'site', 'scripts');

/**
 * Builds all pages and scripts, and returns the names of the written files. A page's folder becomes
 * `<page>.html` with `static/js/<page>.js`. A folder of `pos/scripts/` becomes a classic script of the POS
 * pages, and a folder of `site/scripts/` a script of the shop's web site.
 */
export async function buildPages(output = BUILT_IN_PAGES): Promise<string[]> {
  await rm(output, { recursive: true, force: true });
  await mkdir(join(output, 'static', 'js'), { recursive: true });
  await cp(join(source, 'static'), join(output, 'static'), { recursive: true });
  const icons = await iconStyles(join(source, 'static', 'img', 'icons'));
  await appendFile(join(output, 'static', 'css', 'torvel.css'), icons);
  await joinStyles(join(output, 'static', 'css'));
  const written: string[] = [];
  const names = await posScriptFolders();

  for (const page of await listFolders(source)) {
    const markup = join(source, page, 'page.html');
    if (!existsSync(markup)) continue;
    await writeFile(join(output, `${page}.html`), fillPosPage(await joinFragments(markup), page, names));
    written.push(`${page}.html`);
    const script = join(source, page, 'page.ts');
    if (existsSync(script)) written.push(await buildScript(script, page, output));
  }
  for (const name of names) {
    const folder = join(posFolder, name);
    written.push(await buildScript(join(folder, 'index.ts'), name, output, folder));
  }
  for (const name of await listFolders(siteFolder)) {
    const folder = join(siteFolder, name);
    written.push(await buildScript(join(folder, 'index.ts'), name, output, folder));
  }
  // Signs cashiers in when the POS page runs in an ordinary browser, without the till program.
  const signIn = join(source, 'browser_login');
  written.push(await buildScript(join(signIn, 'index.ts'), 'pos-select-cashier', output, signIn));
  return written;
}

/**
 * Joins all style files into one. Otherwise a page from a distant server would have to wait for each of them.
 */
async function joinStyles(folder: string): Promise<void> {
  const file = join(folder, 'pos.css');
  const joined = (await readFile(file, 'utf8')).replace(/@import url\("(.+?)"\);/g, (_, part: string) =>
    readFileSync(join(folder, part), 'utf8').replaceAll('url("../../', 'url("../'),
  );
  await writeFile(file, joined);
  await rm(join(folder, 'pos'), { recursive: true });
}

/** The POS scripts that exist, in their loading order. */
async function posScriptFolders(): Promise<string[]> {
  const present = (await listFolders(posFolder)).filter((name) =>
    existsSync(join(posFolder, name, 'index.ts')),
  );
  for (const name of present) {
    if (!posScripts.some((script) => script.name === name)) {
      throw new Error(`The script ${name} has no place in app/renderer/pos/script-order.ts`);
    }
  }
  return posScripts.map(({ name }) => name).filter((name) => present.includes(name));
}

/**
 * Both POS pages are built from the same fragments. A part between `<!-- only pos_online -->` and
 * `<!-- end only -->` stays only on that page. `<!-- scripts static/js/ -->` is replaced by tags for the POS
 * scripts that the page loads.
 */
function fillPosPage(markup: string, page: string, present: string[]): string {
  return markup
    .replace(/\s*<!-- only (\w+) -->(.*?)<!-- end only -->/gs, (_, only: string, part: string) =>
      only === page ? part.trimEnd() : '',
    )
    .replace(/<!-- scripts (\S+) -->/g, (_, path: string) =>
      posScripts
        .filter(({ name, only }) => present.includes(name) && (!only || page === `pos_${only}`))
        .map(({ name }) => `<script src="${path}${name}.js"></script>`)
        .join('\n'),
    );
}

/**
 * Returns the file's text. Each `<!-- include path name="value" … -->` in it is replaced by the fragment at
 * this path, which is relative to the file. The values fill the placeholders of the fragment.
 */
async function joinFragments(file: string): Promise<string> {
  const text = await readFile(file, 'utf8');
  const parts = text.split(/<!-- include (.*?) -->/s);
  for (let at = 1; at < parts.length; at += 2) {
    const [path = ''] = parts[at]!.split(/\s/);
    const values = [...parts[at]!.matchAll(/(\w+)="([^"]*)"/g)].map(([, name, value]) => [name, value]);
    parts[at] = fillPlaceholders(await joinFragments(resolve(file, '..', path)), Object.fromEntries(values));
  }
  return parts.join('');
}

/**
 * Replaces `%name%` and `%name|default%` by their values. An attribute with the value `%name%` is removed if
 * this value is missing.
 */
function fillPlaceholders(fragment: string, values: Record<string, string>): string {
  return fragment
    .replace(/\s+[\w-]+="%([a-z]\w*)%"/g, (attribute, name: string) => (name in values ? attribute : ''))
    .replace(
      /%([a-z]\w*)(?:\|([^%\s]*))?%/g,
      (text, name: string, defaultValue?: string) => values[name] ?? defaultValue ?? text,
    );
}

/**
 * With an `ownFolder`, the script shares the page's global scope: the exports of its `index.ts` become global
 * variables. What it imports from the folder of another POS script is looked up in the global scope at each
 * call. So a page may lack the other script, and a later script may replace the function.
 */
async function buildScript(input: string, name: string, output: string, ownFolder?: string): Promise<string> {
  const bundle = await rolldown({
    input,
    platform: 'browser',
    moduleTypes: { '.woff2': 'base64' },
    plugins: [{ name: 'fragments', load: loadFragment }],
    external: (id, importer) => {
      if (!ownFolder || !importer || !id.startsWith('.')) return false;
      const target = resolve(importer, '..', id);
      return target.startsWith(posFolder + sep) && !target.startsWith(ownFolder + sep);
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

/** A script gets an imported fragment as the online page contains it. */
async function loadFragment(id: string): Promise<{ code: string; moduleType: 'text' } | null> {
  if (!id.endsWith('.html')) return null;
  return { code: fillPosPage(await joinFragments(id), 'pos_online', []), moduleType: 'text' };
}

async function listFolders(path: string): Promise<string[]> {
  if (!existsSync(path)) return [];
  const entries = await readdir(path, { withFileTypes: true });
  return entries
    .filter((entry) => entry.isDirectory())
    .map((entry) => relative(path, join(path, entry.name)));
}
