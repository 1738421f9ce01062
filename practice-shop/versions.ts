import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { digest } from './reports.ts';
import type { Settings } from './settings.ts';

/** By these the POS page sees that it is out of date: its files, the shop's settings, and both together. */
export function pageVersions(pages: string, settings: Settings) {
  const version = digest(fileTimes(join(pages, 'static', 'js'))).slice(0, 12);
  const { token: _, conn, sync, ofd_reachable, ...shown } = settings;
  const settings_version = digest(shown).slice(0, 12);
  return { version, settings_version, sig: digest([version, settings_version]).slice(0, 16) };
}

function fileTimes(folder: string): [string, number][] {
  try {
    return readdirSync(folder).map((name) => [name, statSync(join(folder, name)).mtimeMs]);
  } catch {
    return [];
  }
}
