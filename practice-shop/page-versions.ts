import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { jsonDigest } from './reports.ts';
import type { Settings } from './settings.ts';

/**
 * The POS page compares these values to notice that it is out of date: `version` changes with its files,
 * `settings_version` with the shop's settings, and `sig` with both.
 */
export function pageVersions(pages: string, settings: Settings) {
  const { token: _, conn, sync, ofd_reachable, page_release, ...shown } = settings;
  const version = jsonDigest([fileTimes(join(pages, 'static', 'js')), page_release]).slice(0, 12);
  const settings_version = jsonDigest(shown).slice(0, 12);
  return { version, settings_version, sig: jsonDigest([version, settings_version]).slice(0, 16) };
}

/** The only new thing in the pages of a practice release: a label, by which a new user recognises them. */
export function releaseMark(release: number): string {
  if (!release) return '';
  return `<style>body::after { content: "Новые страницы, выпуск ${Number(release)}"; position: fixed; bottom: 0; left: 0;
z-index: 2000; padding: 0 0.5rem; background: var(--warn); color: var(--ink); font-size: 0.75rem; pointer-events: none }</style>`;
}

function fileTimes(folder: string): [string, number][] {
  try {
    return readdirSync(folder).map((name) => [name, statSync(join(folder, name)).mtimeMs]);
  } catch {
    return [];
  }
}
