/*
 * Declares what the pages and the program can say to each other about updates: requests that a
 * page sends and gets an answer to, and pushes that arrive without being asked for. One group
 * concerns the program and its installer, the other the pages, whose names contain `renderer`.
 */
import { declarePush, declareRequest, withPath } from '../bridge/declare.ts';
import type { IpcResult } from '../records/result.ts';

/** If the check failed, only `error` is set. */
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
  /** The file was there already, so nothing was downloaded. */
  reused?: boolean;
}

/**
 * Unlike `UpdateCheck`, this answer has no field for an error, and `hasUpdate` is required.
 */
export interface RendererUpdateCheck {
  hasUpdate: boolean;
  /** Null while the till shows the pages that came with the program. */
  currentVersion?: string | null;
  latestVersion?: string;
  url?: string;
  size?: number;
}

export const updateRequests = {
  'check-for-updates': withPath('checkForAppUpdates', declareRequest<() => UpdateCheck>()),
  'download-update':
    declareRequest<(url: string, expectedSize?: number, expectedSha?: string) => DownloadResult>(),
  'run-installer': declareRequest<(filePath: string) => IpcResult>(),
  'auto-check-updates': declareRequest<() => { hasUpdate: boolean; latestVersion?: string }>(),
  'check-renderer-update': declareRequest<() => RendererUpdateCheck>(),
  'download-renderer-update': declareRequest<(url: string, version: string) => IpcResult>(),
};

/**
 * The progress of an installer is a whole percent from 0 to 100. `createPercentReporter` leaves
 * out repeated values and sends nothing if the total size is unknown.
 */
export const updatePushes = {
  'download-progress': declarePush<number>(),
  'update-available': declarePush<{ latestVersion?: string; changelog?: string }>(),
  'renderer-download-progress': declarePush<number>(),
};
