import { createReadStream, createWriteStream, existsSync } from 'node:fs';
import { mkdir, readdir, readFile } from 'node:fs/promises';
import { dirname, join, relative } from 'node:path';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { Script } from 'node:vm';
import yauzl from 'yauzl';
import { flushFolder } from '../config/durable-files.ts';

/** Pages use relative paths to these folders, so each set of pages needs its own copy of them. */
const STATIC_FOLDERS = ['static/fonts', 'static/img', 'static/emoji'];

/**
 * Finds the scripts and style sheets that lie beside a page. It skips paths from the root, because they
 * belong to pages that a server shows.
 */
const LOCAL_PART = /<(?:script|link)\b[^>]*\s(?:src|href)="([^"/:?#][^":?#]*\.(?:js|css))["?#]/g;

/** Fills `folder` with a complete set of pages. Returns when all of it is written to the disk. */
export async function unpackPages(archive: string, folder: string, builtIn: string): Promise<void> {
  const folders = new Set([folder]);
  await mkdir(folder);

  async function makeFolder(path: string): Promise<void> {
    if (folders.has(path)) return;
    await mkdir(path, { recursive: true });
    for (let made = path; made.length > folder.length; made = dirname(made)) folders.add(made);
  }

  /**
   * Each entry becomes a plain file. If the archive could make a link, a later entry could
   * be written outside the folder.
   */
  async function writePlainFile(name: string, open: () => Readable | Promise<Readable>): Promise<void> {
    const path = join(folder, name);
    await makeFolder(dirname(path));
    await pipeline(await open(), createWriteStream(path, { flush: true }));
  }

  // `yauzl` itself refuses absolute names, drive letters and "..", with both kinds of slashes.
  const zip = await yauzl.openPromise(archive, { autoClose: false });
  try {
    for await (const entry of zip.eachEntry()) {
      if (entry.fileName.endsWith('/')) await makeFolder(join(folder, entry.fileName));
      else await writePlainFile(entry.fileName, () => zip.openReadStreamPromise(entry));
    }
  } finally {
    zip.close();
  }

  for (const name of STATIC_FOLDERS) {
    if (existsSync(join(folder, name)) || !existsSync(join(builtIn, name))) continue;
    for (const found of await readdir(join(builtIn, name), { recursive: true, withFileTypes: true })) {
      const source = join(found.parentPath, found.name);
      if (found.isFile()) await writePlainFile(relative(builtIn, source), () => createReadStream(source));
    }
    console.log(`Обновление страниц: ${name} взята из программы`);
  }
  for (const made of folders) flushFolder(made);
}

/**
 * Checks a script without running it. A module is refused too, because a page
 * from the disk can't load modules.
 */
function checkScript(name: string, code: string): void {
  try {
    new Script(code);
  } catch {
    throw new Error(`В обновлении испорчен файл ${name}`);
  }
}

/**
 * Throws if a page lacks one of its files. A start-up page without its script
 * could never download better pages.
 */
export async function checkPages(folder: string): Promise<void> {
  async function readNonEmpty(name: string): Promise<string> {
    const text = await readFile(join(folder, name), 'utf8');
    if (!text.trim()) throw new Error(`В обновлении пуст файл ${name}`);
    return text;
  }

  for (const page of await readdir(folder)) {
    if (!page.endsWith('.html')) continue;
    const markup = await readNonEmpty(page);
    for (const [, part = ''] of markup.matchAll(LOCAL_PART)) {
      if (!existsSync(join(folder, part))) throw new Error(`В обновлении нет файла ${part} для ${page}`);
      if (part.endsWith('.js')) checkScript(part, await readNonEmpty(part));
    }
    if (page === 'loading.html' && !markup.includes('</script>')) {
      throw new Error(`В обновлении нет скрипта для ${page}`);
    }
  }
}
