import { ask, at, push } from '../bridge/declare.ts';
import type { IpcResult } from '../records/result.ts';

/** A check that failed answers `error` alone. */
export interface UpdateCheck {
  error?: string;
  hasUpdate?: boolean;
  currentVersion?: string;
  latestVersion?: string;
  downloadUrl?: string;
  size?: number;
  sha256?: string;
  arch?: string;
  alreadyDownloaded?: boolean;
  installerPath?: string;
  changelog?: string;
}

export interface DownloadResult extends IpcResult {
  path?: string;
  /** No bytes had to be fetched. */
  reused?: boolean;
}

export interface RendererUpdateCheck {
  hasUpdate: boolean;
  /** Null while the till shows the pages that came with the program. */
  currentVersion?: string | null;
  latestVersion?: string;
  url?: string;
  size?: number;
}

export const updateRequests = {
  'check-for-updates': at('checkForAppUpdates', ask<() => UpdateCheck>()),
  'download-update': ask<(url: string, expectedSize?: number, expectedSha?: string) => DownloadResult>(),
  'run-installer': ask<(filePath: string) => IpcResult>(),
  'auto-check-updates': ask<() => { hasUpdate: boolean; latestVersion?: string }>(),
  'check-renderer-update': ask<() => RendererUpdateCheck>(),
  'download-renderer-update': ask<(url: string, version: string) => IpcResult>(),
};

export const updatePushes = {
  'download-progress': push<number>(),
  'update-available': push<{ latestVersion?: string; changelog?: string }>(),
  'renderer-download-progress': push<number>(),
};
