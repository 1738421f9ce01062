/**
 * Downloads and opens new versions of the program. A page decides only when. The
 * download server decides which file.
 */
import { join } from 'node:path';
import type { RequestHandlers } from '../bridge/contract.ts';
import type { Host } from '../host.ts';
import { errorText, type IpcResult } from '../records/result.ts';
import type { DownloadResult, UpdateCheck } from './bridge.ts';
import { type Build, fetchUpdateManifest, NO_UPDATE_INFO, normalizeBuild } from './channel.ts';
import { verifyInstallerFile } from './files.ts';
import { downloadInstaller } from './installer-download.ts';
import { installerFileNameFromUrl } from './installer-files.ts';
import { compareVersions } from './versions.ts';

/**
 * How long the program waits before it ends. The page gets its answer in this time, and
 * the installer opens its window.
 */
const QUIT_AFTER_MS = 1000;

export interface InstallerOptions {
  bases: readonly string[];
  downloads: string;
  arch: string;
  /** Returns the empty text, or the reason why the file was not opened. */
  open(path: string): Promise<string>;
}

export function installerHandlers(
  host: Pick<Host, 'version' | 'http' | 'window' | 'shell'>,
  { bases, downloads, open, ...machine }: InstallerOptions,
) {
  const arch = ['ia32', 'arm64'].includes(machine.arch) ? machine.arch : 'x64';
  /** The update that the last check has found. */
  let offeredBuild: Build | null = null;
  /**
   * The running downloads by their file. A page that was reloaded asks for its download again, and gets the
   * running one.
   */
  const _updateDownloadJobs = new Map<string, Promise<DownloadResult>>();
  let opening: Promise<IpcResult> | null = null;

  const fetchLatestManifest = () => fetchUpdateManifest(host.http, bases, 'latest.json');
  const installerPath = ({ url }: Build) => join(downloads, installerFileNameFromUrl(url));
  const isDownloaded = (build: Build) => verifyInstallerFile(installerPath(build), build.size, build.sha256);

  async function checkForUpdate(): Promise<UpdateCheck> {
    const manifest = await fetchLatestManifest();
    if (!manifest) return { error: NO_UPDATE_INFO };
    const build = normalizeBuild(manifest.builds?.[arch] ?? manifest);
    const hasUpdate = compareVersions(manifest.version, host.version) > 0;
    offeredBuild = hasUpdate && build.sha256 && build.url ? build : null;
    if (hasUpdate && !offeredBuild) return { error: NO_UPDATE_INFO };
    const alreadyDownloaded = hasUpdate && (await isDownloaded(build));
    return {
      hasUpdate,
      currentVersion: host.version,
      latestVersion: manifest.version,
      downloadUrl: build.url,
      size: build.size,
      sha256: build.sha256,
      arch,
      alreadyDownloaded,
      ...(alreadyDownloaded && { installerPath: installerPath(build) }),
      changelog: manifest.changelog,
    };
  }

  function downloadUpdate(
    url: string,
    _size?: number,
    sha256?: string,
  ): DownloadResult | Promise<DownloadResult> {
    const isOffered =
      offeredBuild?.url === url && String(sha256).toLowerCase() === offeredBuild?.sha256.toLowerCase();
    if (!offeredBuild || !isOffered) return { success: false, error: NO_UPDATE_INFO };
    const path = installerPath(offeredBuild);
    const job =
      _updateDownloadJobs.get(path) ??
      downloadInstaller(offeredBuild, path, (percent) =>
        host.window.push('download-progress', percent),
      ).finally(() => _updateDownloadJobs.delete(path));
    _updateDownloadJobs.set(path, job);
    return job;
  }

  /**
   * Checks the file again before it is opened. Any program may write into the downloads
   * folder, and the file may be days old.
   */
  async function runInstallerAndQuit(path: string): Promise<IpcResult> {
    if (!offeredBuild || path !== installerPath(offeredBuild) || !(await isDownloaded(offeredBuild))) {
      return { success: false, error: 'Установщик не найден или повреждён. Скачайте обновление заново.' };
    }
    const error = await open(path).catch(errorText);
    if (error) return { success: false, error };
    setTimeout(() => host.shell.quit(), QUIT_AFTER_MS);
    return { success: true };
  }

  return {
    'check-for-updates': checkForUpdate,
    'download-update': downloadUpdate,

    async 'run-installer'(path) {
      // After a success `opening` keeps its value, so that nobody opens a second installer.
      opening ??= runInstallerAndQuit(path);
      const result = await opening;
      if (!result.success) opening = null;
      return result;
    },

    async 'auto-check-updates'() {
      const manifest = await fetchLatestManifest();
      if (!manifest) return { hasUpdate: false };
      const { version: latestVersion, changelog } = manifest;
      const hasUpdate = compareVersions(latestVersion, host.version) > 0;
      if (hasUpdate) host.window.push('update-available', { latestVersion, changelog });
      return { hasUpdate, latestVersion };
    },
  } satisfies RequestHandlers;
}
