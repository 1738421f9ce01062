/**
 * Builds the pages once for all test files of a run. Another run, or a till, may be reading them: while nothing has
 * changed, they stay as they are.
 */
import { cpSync, existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, relative } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { TestProject } from 'vitest/node';
import { BUILT_IN_PAGES } from '../app/shell/page-files.ts';
import { buildPages } from '../scripts/pages.ts';

export default async function setup(project: TestProject): Promise<void> {
  project.onTestsRerun(bringPages);
  await bringPages();
}

async function bringPages(): Promise<void> {
  const fresh = mkdtempSync(join(tmpdir(), 'till-pages-'));
  try {
    await buildPages(fresh);
    if (isDeepStrictEqual(contentsOf(fresh), contentsOf(BUILT_IN_PAGES))) return;
    rmSync(BUILT_IN_PAGES, { recursive: true, force: true });
    cpSync(fresh, BUILT_IN_PAGES, { recursive: true });
  } finally {
    rmSync(fresh, { recursive: true, force: true });
  }
}

function contentsOf(folder: string): Record<string, Buffer> {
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
