/** The maker's download servers, and what they say of the latest program and the latest pages. */
import type { Http, ServerAnswer } from '../host.ts';

/** Deployment setting: primary first. It belongs to the host, which no page bundle can replace. */
const UPDATE_BASES: readonly string[] = [
  'https://torvel.example/downloads/cashier',
  'https://kassa.torvel.example/downloads/cashier',
];

const MANIFEST_TIMEOUT_MS = 10_000;
/**
 * After it the other bases are asked too. One silence after the other would outlast the start-up page's patience,
 * and the till would stand at a question about an update that nobody has offered.
 */
const ASK_ALL_AFTER_MS = 2000;

export const NO_UPDATE_INFO = 'Не удалось получить информацию об обновлении';

/** One file of a release. `size` is 0 and the texts are empty where the manifest is silent. */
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

/** `TORVEL_UPDATE_BASES`, addresses with spaces between them, names another channel. */
export function updateBases(env = process.env): readonly string[] {
  const bases = env.TORVEL_UPDATE_BASES?.split(/\s+/) ?? UPDATE_BASES;
  // The manifest's digest is all that vouches for a download, so it must not be open to forgery on the line.
  return bases.filter((base) => base.startsWith('https://'));
}

/** From the first base that has one: a provider's stub page or a dead server only costs its turn. */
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
