import { ask, at, push } from '../bridge/declare.ts';
import type { Loose, LooseResult } from '../records/result.ts';

export const updateRequests = {
  'check-for-updates': at('checkForAppUpdates', ask<() => LooseResult>()),
  'download-update': ask<(url: string, expectedSize?: number, expectedSha?: string) => LooseResult>(),
  'run-installer': ask<(filePath: string) => LooseResult>(),
  'auto-check-updates': ask<() => LooseResult>(),
  'check-renderer-update':
    ask<() => { hasUpdate: boolean; url?: string; size?: number; latestVersion?: string } & Loose>(),
  'download-renderer-update': ask<(url: string, version: string) => LooseResult>(),
};

export const updatePushes = {
  'download-progress': push<Loose>(),
  'update-available': push<Loose>(),
  'renderer-download-progress': push<number>(),
};
