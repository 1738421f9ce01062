/**
 * Builds the pages once for all test files of a run. If nothing has changed, the old files stay as they are,
 * because another run or a till may be reading them.
 */
import { cpSync, existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, relative } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { TestProject } from 'vitest/node';
import { BUILT_IN_PAGES } from '../app/shell/page-files.ts';
import { buildPages } from '../scripts/pages.ts';

export default async function setup(project: TestProject): Promise<void> {
  project.onTestsRerun(updateBuiltPages);
  await updateBuiltPages();
}

async function updateBuiltPages(): Promise<void> {
  const newPages = mkdtempSync(join(tmpdir(), 'till-pages-'));
  try {
    await buildPages(newPages);
    if (isDeepStrictEqual(readFiles(newPages), readFiles(BUILT_IN_PAGES))) return;
    rmSync(BUILT_IN_PAGES, { recursive: true, force: true });
    cpSync(newPages, BUILT_IN_PAGES, { recursive: true });
  } finally {
    rmSync(newPages, { recursive: true, force: true });
  }
}

function readFiles(folder: string): Record<string, Buffer> {
  if (!existsSync(folder)) return {};
  const files = readdirSync(folder, { recursive: true, withFileTypes: true }).filter((entry) =>
    entry.isFile(),
  );
  return Object.fromEntries(
    files
      .map(({ parentPath, name }) => join(parentPath, name))
      .map((path) => [relative(folder, path), readFileSync(path)]),
  );
}
