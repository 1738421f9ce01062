import { readdir, readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';

/**
 * Makes a style rule for each SVG file in a folder: `search.svg` becomes the class `icon-search` and the
 * property `--icon-search`. The rules contain the pictures themselves, because a page that was opened from a
 * file may not read a mask from another file.
 */
export async function iconStyles(folder: string): Promise<string> {
  const files = (await readdir(folder)).filter((file) => file.endsWith('.svg')).sort();
  const rules = await Promise.all(
    files.map(async (file) => {
      const name = basename(file, '.svg');
      const picture = (await readFile(join(folder, file), 'utf8'))
        .replace(/<!--.*?-->/gs, '')
        .replace(/\s+/g, ' ')
        .replace(/> </g, '><')
        .trim();
      const address = `url("data:image/svg+xml,${encodeURIComponent(picture)}")`;
      return `:root{--icon-${name}:${address}}.icon-${name}{--icon:var(--icon-${name})}`;
    }),
  );
  return `${rules.join('\n')}\n`;
}
