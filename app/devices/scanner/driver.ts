/**
 * Holds the scanner's port, and opens it again when it was lost. A wish counts at once; the work on ports is done
 * one piece after the other, and each piece looks at the newest wish.
 */
import { inTurn } from '../../in-turn.ts';
import { errorText } from '../../records/result.ts';
import type { Line, Ports } from '../ports.ts';
import { isSamePort, type Refusal } from '../records.ts';
import { createFramer } from './frames.ts';
import { pause, probePort, probeResult, searchPorts } from './listen.ts';
import {
  DEFAULT_BAUD,
  type FindOptions,
  type ProbeOptions,
  type ScannerApplied,
  type ScannerCode,
  type ScannerProbeResult,
  type ScannerStats,
  type ScannerStatus,
} from './records.ts';
import { wholeNumber } from './settings.ts';
import { describeLoss, describeOpenError, NO_DRIVER, STOPPED } from './texts.ts';

const REOPEN_DELAYS = [2000, 5000, 10_000, 30_000];
const PROBE_MS = { least: 1000, usual: 8000, most: 30_000 };

const log = (...what: unknown[]) => console.log('[scanner-serial]', ...what);

export interface ScannerEvents {
  code(scan: ScannerCode): unknown;
  lost(port: string): void;
}

export function createScannerDriver(ports: Ports, tell: ScannerEvents) {
  let wish = { enabled: false, port: '', baud: DEFAULT_BAUD };
  /** Aborted by the next wish: a search under way gives way to it. */
  let wishHolds = new AbortController();
  let held: Line | undefined;
  let sniffer: ((chunk: Buffer) => void) | undefined;
  let reopening: NodeJS.Timeout | undefined;
  let failures = 0;
  let openedAt: string | null = null;
  let lastError: string | null = null;
  const stats: ScannerStats = { codes: 0, bytes: 0, last_code: null, last_code_at: null, reopens: 0 };
  const turn = inTurn();

  const framer = createFramer((code, reason) => {
    stats.codes += 1;
    stats.last_code = code;
    stats.last_code_at = new Date().toISOString();
    safely(() => tell.code({ code, source: 'serial', port: wish.port, baud: wish.baud, reason }));
  });

  function data(chunk: Buffer): void {
    stats.bytes += chunk.length;
    sniffer?.(chunk);
    framer.take(chunk);
  }

  function lost(): void {
    held = undefined;
    // Half a code may be the whole code of something else.
    framer.drop();
    lastError = describeLoss(wish.port);
    log('порт закрылся, открою снова:', wish.port);
    scheduleReopen();
    safely(() => tell.lost(wish.port));
  }

  async function release(): Promise<void> {
    clearTimeout(reopening);
    framer.drop();
    const line = held;
    held = undefined;
    await line?.close();
  }

  /** Brings the port to what is wished; answers what kept it from opening. */
  async function follow(): Promise<string | undefined> {
    await release();
    const { enabled, port, baud } = wish;
    const { signal } = wishHolds;
    if (!enabled || !port || signal.aborted) return undefined;
    try {
      held = await ports.open(port, baud, { data, lost });
    } catch (error) {
      lastError = describeOpenError(error, port);
      if (!signal.aborted) scheduleReopen();
      return lastError;
    }
    if (signal.aborted) return release().then(() => STOPPED.error);
    openedAt = new Date().toISOString();
    lastError = null;
    failures = 0;
    log('открыт', port, baud);
    return undefined;
  }

  function scheduleReopen(): void {
    const delay = REOPEN_DELAYS[failures++] ?? REOPEN_DELAYS.at(-1);
    const reopen = async () => {
      if (held) return;
      stats.reopens += 1;
      await follow();
    };
    clearTimeout(reopening);
    reopening = setTimeout(() => turn(reopen), delay).unref();
  }

  function applySettings(given: { enabled: boolean; port?: string; baud?: number }): Promise<ScannerApplied> {
    wishHolds.abort();
    wishHolds = new AbortController();
    wish = { enabled: given.enabled, port: given.port?.trim() || wish.port, baud: given.baud || wish.baud };
    const answer = { ...wish, port: wish.port || null };
    const { signal } = wishHolds;
    return turn(async () => {
      if (signal.aborted && answer.enabled) return { ...answer, ...STOPPED };
      failures = 0;
      const missing = answer.enabled && (await ports.load());
      if (missing) return { ok: false, ...answer, error: NO_DRIVER, load_error: missing };
      const error = (await follow()) ?? (answer.enabled && !answer.port ? 'Не выбран COM-порт' : undefined);
      return error ? { ok: false, ...answer, error } : { ok: true, ...answer };
    });
  }

  function listening<Answer>(work: (stop: AbortSignal) => Promise<Answer>): Promise<Answer | Refusal> {
    const { signal } = wishHolds;
    return turn(async () => {
      if (await ports.load()) return { ok: false, error: NO_DRIVER } as const;
      const answer = await work(signal);
      return signal.aborted ? STOPPED : answer;
    });
  }

  /** A port can be open only once. */
  async function withPortFree<Answer>(work: () => Promise<Answer>): Promise<Answer> {
    await release();
    return work().finally(follow);
  }

  async function probe(options: ProbeOptions, stop: AbortSignal): Promise<ScannerProbeResult> {
    const port = String(options.port || wish.port).trim();
    const baud = wholeNumber(options.baud, wish.baud);
    const ms = Math.min(Math.max(wholeNumber(options.ms, PROBE_MS.usual), PROBE_MS.least), PROBE_MS.most);
    if (!port) return { ok: false, error: 'Не выбран порт' };
    const listen = () => probePort(ports, { port, baud, ms }, stop);
    if (!held || !isSamePort(port, wish.port)) return listen();
    if (baud !== wish.baud) return withPortFree(listen);

    const chunks: Buffer[] = [];
    sniffer = (chunk) => chunks.push(chunk);
    await pause(ms, stop);
    sniffer = undefined;
    return probeResult(port, baud, chunks);
  }

  return {
    applySettings,
    /** The settings stay, but nothing opens the port until they are applied again. */
    close(): Promise<void> {
      wishHolds.abort();
      return turn(release);
    },
    probe: (options: ProbeOptions) => listening((stop) => probe(options, stop)),
    findScanner: (options: FindOptions) =>
      listening((stop) => withPortFree(() => searchPorts(ports, options, stop))),
    async getStatus(): Promise<ScannerStatus> {
      const missing = await ports.load();
      return {
        ...wish,
        port: wish.port || null,
        is_open: held !== undefined,
        opened_at: openedAt,
        last_error: lastError,
        serial_driver_loaded: !missing,
        load_error: missing,
        stats: { ...stats },
      };
    },
  };
}

/** A window that is going away must not stop the stream. */
async function safely(call: () => unknown): Promise<void> {
  try {
    await call();
  } catch (error) {
    log('страница не получила событие:', errorText(error));
  }
}
