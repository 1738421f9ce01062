/** Installs new pages without a new program. If anything fails, the installed pages stay as they are. */
import { open, rm } from 'node:fs/promises';
import type { RequestHandlers } from '../bridge/contract.ts';
import type { Host } from '../host.ts';
import { errorText, type IpcResult } from '../records/result.ts';
import type { RendererUpdateCheck } from './bridge.ts';
import { type Build, fetchUpdateManifest, NO_UPDATE_INFO, normalizeBuild } from './channel.ts';
import { createPercentReporter, fetchFile } from './fetch-file.ts';
import { DAMAGED_FILE_TEXT, isTooLong, verifyInstallerFile } from './files.ts';
import { bundlePaths, finishBundleSwap, installedVersion, installNextBundle } from './installed-pages.ts';
import { compareVersions } from './versions.ts';

/**
 * If no data comes for this time, the download fails with this text. The start-up page knows the text, and
 * lets the cashier choose between another try and the current pages.
 */
const SILENCE = { ms: 60_000, error: 'timeout' };

type PageBundle = Build & { version: string };

export function pageHandlers(
  host: Pick<Host, 'version' | 'http' | 'window'>,
  { bases, userDataPath }: { bases: readonly string[]; userDataPath: string },
) {
  const { archive, next, builtIn } = bundlePaths(userDataPath);
  let offeredBundle: PageBundle | null = null;
  /**
   * The installation that is running now. The start-up page may stop waiting for it. If the page asks again,
   * it gets the result of this installation.
   */
  let runningInstall: Promise<IpcResult> | null = null;

  async function checkForPageUpdate(): Promise<RendererUpdateCheck> {
    const manifest = await fetchUpdateManifest(host.http, bases, 'renderer-latest.json');
    if (!manifest) return { hasUpdate: false };
    const bundle = { ...normalizeBuild(manifest), version: manifest.version };
    const currentVersion = installedVersion(userDataPath)?.version ?? null;
    const versions = { currentVersion, latestVersion: bundle.version };
    // Pages for a later program are accepted, because they bring fixes to a
    // till whose program nobody updates.
    const [builtFrom] = bundle.version.split('-r');
    if ((builtFrom && compareVersions(host.version, builtFrom) > 0) || !bundle.sha256) {
      console.log(`Страницы ${bundle.version} отклонены: старее программы или без контрольной суммы`);
      return { hasUpdate: false, ...versions };
    }
    // An older version counts as an update too. So the download server can take bad pages back.
    const hasUpdate = bundle.version !== currentVersion;
    if (hasUpdate) offeredBundle = bundle;
    return { hasUpdate, ...versions, url: bundle.url, size: bundle.size };
  }

  async function installPages({ url, size, sha256, version }: PageBundle): Promise<IpcResult> {
    try {
      await removeLeftovers();
      await fetchArchive(url, size);
      if (!(await verifyInstallerFile(archive, size, sha256))) throw new Error(DAMAGED_FILE_TEXT);
      // Load the code for archives only now. Every start asks for new pages, but there are seldom any.
      const { checkPages, unpackPages } = await import('./unpack.ts');
      await unpackPages(archive, next, builtIn);
      await checkPages(next);
      installNextBundle(userDataPath, {
        version,
        app_version: host.version,
        updated_at: new Date().toISOString(),
      });
      console.log('Установлены страницы', version);
      return { success: true };
    } catch (error) {
      console.error('Обновление страниц:', errorText(error));
      return { success: false, error: errorText(error) };
    } finally {
      // What can't be deleted now is deleted at the next start.
      await removeLeftovers().catch(() => {});
    }
  }

  async function removeLeftovers(): Promise<void> {
    for (const leftover of finishBundleSwap(userDataPath))
      await rm(leftover, { recursive: true, force: true });
  }

  function fetchArchive(url: string, size: number): Promise<void> {
    return fetchFile(url, {}, { answer: SILENCE, body: SILENCE }, async ({ status, length, chunks }) => {
      if (status !== 200) throw new Error(`HTTP ${status}`);
      const reportProgress = createPercentReporter(length, (done) =>
        host.window.push('renderer-download-progress', done),
      );
      const file = await open(archive, 'w');
      try {
        let received = 0;
        for await (const chunk of chunks) {
          received += chunk.length;
          if (isTooLong(received, size)) throw new Error(DAMAGED_FILE_TEXT);
          await file.appendFile(chunk);
          reportProgress(received);
        }
      } finally {
        await file.close();
      }
    });
  }

  return {
    'check-renderer-update': checkForPageUpdate,
    'download-renderer-update'(url, version) {
      if (runningInstall) return runningInstall;
      if (!offeredBundle || url !== offeredBundle.url || version !== offeredBundle.version) {
        return { success: false, error: NO_UPDATE_INFO };
      }
      runningInstall = installPages(offeredBundle).finally(() => {
        runningInstall = null;
      });
      return runningInstall;
    },
  } satisfies RequestHandlers;
}
