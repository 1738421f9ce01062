/** New pages without a new program. Whatever fails on the way, the pages that work stay as they are. */
import { open, rm } from 'node:fs/promises';
import type { Handlers } from '../bridge/contract.ts';
import type { Host } from '../host.ts';
import { errorText, type IpcResult } from '../records/result.ts';
import type { RendererUpdateCheck } from './bridge.ts';
import { type Build, buildOf, fetchUpdateManifest, NO_UPDATE_INFO } from './channel.ts';
import { fetchFile, percentTeller } from './fetch-file.ts';
import { DAMAGED, isOverlong, verifyInstallerFile } from './files.ts';
import { bundlePlaces, installedVersion, settleBundle, swapIn } from './installed-pages.ts';
import { compareVersions } from './versions.ts';

/** By this word the start-up page knows a stalled line, and lets the cashier choose. */
const SILENCE = { ms: 60_000, error: 'timeout' };

type Bundle = Build & { version: string };

export function pageHandlers(
  host: Pick<Host, 'version' | 'http' | 'window'>,
  { bases, userDataPath }: { bases: readonly string[]; userDataPath: string },
) {
  const { archive, next, builtIn } = bundlePlaces(userDataPath);
  let offered: Bundle | null = null;
  /** The start-up page may stop waiting and ask again. */
  let running: Promise<IpcResult> | null = null;

  async function check(): Promise<RendererUpdateCheck> {
    const manifest = await fetchUpdateManifest(host.http, bases, 'renderer-latest.json');
    if (!manifest) return { hasUpdate: false };
    const bundle = { ...buildOf(manifest), version: manifest.version };
    const currentVersion = installedVersion(userDataPath)?.version ?? null;
    const versions = { currentVersion, latestVersion: bundle.version };
    // Pages of a later program are welcome: that is how a till that nobody updates gets its fixes.
    const [builtFrom] = bundle.version.split('-r');
    if ((builtFrom && compareVersions(host.version, builtFrom) > 0) || !bundle.sha256) {
      console.log(`Страницы ${bundle.version} отклонены: старее программы или без контрольной суммы`);
      return { hasUpdate: false, ...versions };
    }
    // Any difference counts, so the channel can take a bad bundle back.
    const hasUpdate = bundle.version !== currentVersion;
    if (hasUpdate) offered = bundle;
    return { hasUpdate, ...versions, url: bundle.url, size: bundle.size };
  }

  async function install({ url, size, sha256, version }: Bundle): Promise<IpcResult> {
    try {
      await tidy();
      await fetchArchive(url, size);
      if (!(await verifyInstallerFile(archive, size, sha256))) throw new Error(DAMAGED);
      // Every start asks for pages, and few get any: the archive's reader is loaded only now.
      const { checkPages, unpackPages } = await import('./unpack.ts');
      await unpackPages(archive, next, builtIn);
      await checkPages(next);
      swapIn(userDataPath, { version, app_version: host.version, updated_at: new Date().toISOString() });
      console.log('Установлены страницы', version);
      return { success: true };
    } catch (error) {
      console.error('Обновление страниц:', errorText(error));
      return { success: false, error: errorText(error) };
    } finally {
      // What can't go now goes at the next start.
      await tidy().catch(() => {});
    }
  }

  async function tidy(): Promise<void> {
    for (const leftover of settleBundle(userDataPath)) await rm(leftover, { recursive: true, force: true });
  }

  function fetchArchive(url: string, size: number): Promise<void> {
    return fetchFile(url, {}, { answer: SILENCE, body: SILENCE }, async ({ status, length, chunks }) => {
      if (status !== 200) throw new Error(`HTTP ${status}`);
      const tell = percentTeller(length, (done) => host.window.push('renderer-download-progress', done));
      const file = await open(archive, 'w');
      try {
        let received = 0;
        for await (const chunk of chunks) {
          received += chunk.length;
          if (isOverlong(received, size)) throw new Error(DAMAGED);
          await file.appendFile(chunk);
          tell(received);
        }
      } finally {
        await file.close();
      }
    });
  }

  return {
    'check-renderer-update': check,
    'download-renderer-update'(url, version) {
      if (running) return running;
      if (!offered || url !== offered.url || version !== offered.version) {
        return { success: false, error: NO_UPDATE_INFO };
      }
      running = install(offered).finally(() => {
        running = null;
      });
      return running;
    },
  } satisfies Handlers;
}
