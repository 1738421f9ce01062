/** Reads from the download servers what the newest version of the program and of its pages is. */
import type { Http, ServerAnswer } from '../host.ts';

/**
 * Deployment setting: the download servers, the main one first. The list belongs to the host, because an
 * update of the pages must not be able to change it.
 */
const UPDATE_BASES: readonly string[] = [
  'https://torvel.example/downloads/cashier',
  'https://kassa.torvel.example/downloads/cashier',
];

const MANIFEST_TIMEOUT_MS = 10_000;
/**
 * If the first server has not answered after this time, the others are asked too. So the check takes at most
 * 12 seconds, however many servers are silent. After 15 seconds, the start-up page would tell the cashier
 * that an update did not load, even if there is none.
 */
const ASK_ALL_AFTER_MS = 2000;

export const NO_UPDATE_INFO = 'Не удалось получить информацию об обновлении';

/** One file of a release. If the manifest leaves something out, `size` is 0 and the texts are empty. */
export interface Build {
  url: string;
  size: number;
  sha256: string;
}

export interface UpdateManifest extends Partial<Build> {
  version: string;
  changelog?: string;
  builds?: Record<string, Partial<Build> | undefined>;
}

/** `TORVEL_UPDATE_BASES` names other download servers, with spaces between their addresses. */
export function updateBases(env = process.env): readonly string[] {
  const bases = env.TORVEL_UPDATE_BASES?.split(/\s+/) ?? UPDATE_BASES;
  // A download is checked only against the digest in the manifest. So nobody may be able to change the
  // manifest on its way, and every server must use HTTPS.
  return bases.filter((base) => base.startsWith('https://'));
}

/**
 * Returns the manifest of the first server that has one. A server is skipped if it is down, or if an internet
 * provider sends a page of its own instead.
 */
export async function fetchUpdateManifest(
  http: Pick<Http, 'httpRequest'>,
  bases: readonly string[],
  fileName: string,
): Promise<UpdateManifest | null> {
  const answers: Record<string, Promise<ServerAnswer | null>> = {};
  function requestManifest(base: string): Promise<ServerAnswer | null> {
    const url = `${base}/${fileName}?_=${Date.now()}`;
    answers[base] ??= http.httpRequest(url, { timeout: MANIFEST_TIMEOUT_MS }).catch(() => null);
    return answers[base];
  }

  const askAllTimer = setTimeout(() => bases.forEach(requestManifest), ASK_ALL_AFTER_MS);
  try {
    for (const base of bases) {
      const answer = await requestManifest(base);
      if (typeof answer?.version !== 'string' || !answer.version) continue;
      if (base !== bases[0]) console.log(`Обновления: ${fileName} получен с запасного адреса ${base}`);
      return answer as UpdateManifest;
    }
    return null;
  } finally {
    clearTimeout(askAllTimer);
  }
}

export function normalizeBuild({ url, size, sha256 }: Partial<Build>): Build {
  return { url: String(url ?? ''), size: Math.max(0, Number(size) || 0), sha256: String(sha256 ?? '') };
}
