/**
 * Opens the scanner's serial port, and opens it again after it was lost. Tasks that use the port run one
 * after the other. New settings stop a running search, so that they do not have to wait for it.
 */

import { errorText } from '../../records/result.ts';
import { createTaskQueue } from '../../task-queue.ts';
import type { OpenPort, Ports } from '../ports.ts';
import { type FailedAnswer, isSamePort } from '../records.ts';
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
import { createScanSplitter } from './scan-splitter.ts';
import { parseWholeNumber } from './settings.ts';
import { describeOpenError, describePortLoss, NO_SERIAL_DRIVER, SETTINGS_CHANGED } from './texts.ts';

/**
 * Indexed by the failures in a row. After a loss the driver waits 2 s, then 5, 10 and 30 s if
 * opening keeps failing, and stays at 30 s.
 */
const REOPEN_DELAYS = [2000, 5000, 10_000, 30_000];
const PROBE_MS = { least: 1000, usual: 8000, most: 30_000 };

const log = (...what: unknown[]) => console.log('[scanner-serial]', ...what);

export interface ScannerListener {
  code(scan: ScannerCode): unknown;
  lost(port: string): void;
}

/**
 * All state lives in this closure. Whatever opens or closes the port goes through
 * `enqueuePortTask`, while `settings` and `settingsChange` are replaced at once, outside the
 * queue. So a task must expect them to change at each `await`.
 */
export function createScannerDriver(ports: Ports, listener: ScannerListener) {
  let settings = { enabled: false, port: '', baud: DEFAULT_BAUD };
  /** Aborted by the next change of the settings, which also stops a running search. */
  let settingsChange = new AbortController();
  // Undefined whenever the scanner's port is not held, also while a search has it released.
  let openPort: OpenPort | undefined;
  let probeListener: ((chunk: Buffer) => void) | undefined;
  let reopenTimer: NodeJS.Timeout | undefined;
  let openFailures = 0;
  let openedAt: string | null = null;
  let lastError: string | null = null;
  const stats: ScannerStats = { codes: 0, bytes: 0, last_code: null, last_code_at: null, reopens: 0 };
  const enqueuePortTask = createTaskQueue();

  const scanSplitter = createScanSplitter((code, reason) => {
    stats.codes += 1;
    stats.last_code = code;
    stats.last_code_at = new Date().toISOString();
    callSafely(() =>
      listener.code({ code, source: 'serial', port: settings.port, baud: settings.baud, reason }),
    );
  });

  // A probe only looks on: the same bytes still go to the splitter, so a code scanned during a
  // check of the open port is delivered as usual.
  function handleData(chunk: Buffer): void {
    stats.bytes += chunk.length;
    probeListener?.(chunk);
    scanSplitter.addBytes(chunk);
  }

  // Clearing `openPort` comes first, because `reopen` does nothing while it is set.
  function handlePortLoss(): void {
    openPort = undefined;
    // Forget half a code, because it may be the whole code of another product.
    scanSplitter.dropBuffered();
    lastError = describePortLoss(settings.port);
    log('порт закрылся, открою снова:', settings.port);
    scheduleReopen();
    callSafely(() => listener.lost(settings.port));
  }

  // Also cancels a planned reopening, so that an old timer can't open the port after it was given
  // up.
  async function releasePort(): Promise<void> {
    clearTimeout(reopenTimer);
    scanSplitter.dropBuffered();
    const releasedPort = openPort;
    openPort = undefined;
    await releasedPort?.close();
  }

  /**
   * Closes the port and opens it again with the current settings. Returns the error if it can't be opened.
   */
  async function openWithSettings(): Promise<string | undefined> {
    await releasePort();
    const { enabled, port, baud } = settings;
    // Taken after the release, so it belongs to the same settings that were just read. If they
    // change while the port is opening, this signal tells.
    const { signal } = settingsChange;
    if (!enabled || !port || signal.aborted) return undefined;
    try {
      openPort = await ports.open(port, baud, { data: handleData, lost: handlePortLoss });
    } catch (error) {
      lastError = describeOpenError(error, port);
      // After a change of settings no retry is planned here, because `applySettings` has queued
      // its own opening, and after `close` the port must stay closed.
      if (!signal.aborted) scheduleReopen();
      return lastError;
    }
    // The port did open, but for outdated settings, so it is given back before the next task runs.
    if (signal.aborted) return releasePort().then(() => SETTINGS_CHANGED.error);
    openedAt = new Date().toISOString();
    lastError = null;
    openFailures = 0;
    log('открыт', port, baud);
    return undefined;
  }

  function scheduleReopen(): void {
    const delay = REOPEN_DELAYS[openFailures++] ?? REOPEN_DELAYS.at(-1);
    // Runs as a queued task, so an earlier task may have opened the port by then. Opening it again
    // would only interrupt the scanner.
    const reopen = async () => {
      if (openPort) return;
      stats.reopens += 1;
      await openWithSettings();
    };
    clearTimeout(reopenTimer);
    // The timer only queues the work, so a reopening waits for a running probe or search. `unref`
    // keeps the timer from holding the process alive.
    reopenTimer = setTimeout(() => enqueuePortTask(reopen), delay).unref();
  }

  function applySettings(newSettings: {
    enabled: boolean;
    port?: string;
    baud?: number;
  }): Promise<ScannerApplied> {
    // Must happen before queueing: the running search holds the queue, and only this abort ends it
    // early.
    settingsChange.abort();
    settingsChange = new AbortController();
    settings = {
      enabled: newSettings.enabled,
      port: newSettings.port?.trim() || settings.port,
      baud: newSettings.baud || settings.baud,
    };
    // A snapshot for the answer, since `settings` may already be newer when the task runs.
    const answer = { ...settings, port: settings.port || null };
    const { signal } = settingsChange;
    return enqueuePortTask(async () => {
      // Of two quick changes, the first is answered as outdated without opening its port.
      if (signal.aborted && answer.enabled) return { ...answer, ...SETTINGS_CHANGED };
      openFailures = 0;
      const driverError = answer.enabled && (await ports.load());
      if (driverError) return { ok: false, ...answer, error: NO_SERIAL_DRIVER, load_error: driverError };
      // `openWithSettings` returns no error when the port is empty, so that case gets its text
      // here.
      const error =
        (await openWithSettings()) ?? (answer.enabled && !answer.port ? 'Не выбран COM-порт' : undefined);
      return error ? { ok: false, ...answer, error } : { ok: true, ...answer };
    });
  }

  function runUntilSettingsChange<Answer>(
    work: (stop: AbortSignal) => Promise<Answer>,
  ): Promise<Answer | FailedAnswer> {
    // Taken at the call and not when the task starts, so a change of settings also stops a search
    // that still waits in the queue.
    const { signal } = settingsChange;
    return enqueuePortTask(async () => {
      if (await ports.load()) return { ok: false, error: NO_SERIAL_DRIVER } as const;
      const answer = await work(signal);
      return signal.aborted ? SETTINGS_CHANGED : answer;
    });
  }

  /** Closes the scanner's port during `work`, because a port can be open only once. */
  async function withPortReleased<Answer>(work: () => Promise<Answer>): Promise<Answer> {
    await releasePort();
    // Reopens even if `work` throws. An error of the reopening does not replace the answer of
    // `work`; it is kept in `lastError`, and a retry is planned.
    return work().finally(openWithSettings);
  }

  async function probeScannerPort(options: ProbeOptions, stop: AbortSignal): Promise<ScannerProbeResult> {
    const port = String(options.port || settings.port).trim();
    const baud = parseWholeNumber(options.baud, settings.baud);
    const ms = Math.min(
      Math.max(parseWholeNumber(options.ms, PROBE_MS.usual), PROBE_MS.least),
      PROBE_MS.most,
    );
    if (!port) return { ok: false, error: 'Не выбран порт' };
    const listen = () => probePort(ports, { port, baud, ms }, stop);
    // A port that the driver does not hold can be opened separately. For its own port, another
    // speed needs a release first, and the same speed is checked through the open connection
    // below.
    if (!openPort || !isSamePort(port, settings.port)) return listen();
    if (baud !== settings.baud) return withPortReleased(listen);

    const chunks: Buffer[] = [];
    probeListener = (chunk) => chunks.push(chunk);
    await pause(ms, stop);
    probeListener = undefined;
    return probeResult(port, baud, chunks);
  }

  return {
    applySettings,
    /** Closes the port. It stays closed until settings are applied again. */
    close(): Promise<void> {
      // The aborted controller is left in place, so `openWithSettings` returns early until
      // `applySettings` creates a new one.
      settingsChange.abort();
      return enqueuePortTask(releasePort);
    },
    probe: (options: ProbeOptions) => runUntilSettingsChange((stop) => probeScannerPort(options, stop)),
    findScanner: (options: FindOptions) =>
      runUntilSettingsChange((stop) => withPortReleased(() => searchPorts(ports, options, stop))),
    // Does not wait in the queue, so the status can be read during a long search. `opened_at`
    // keeps the time of the last opening, even after a loss.
    async getStatus(): Promise<ScannerStatus> {
      const driverError = await ports.load();
      return {
        ...settings,
        port: settings.port || null,
        is_open: openPort !== undefined,
        opened_at: openedAt,
        last_error: lastError,
        serial_driver_loaded: !driverError,
        load_error: driverError,
        stats: { ...stats },
      };
    },
  };
}

/** An error in the listener, for example of a page that is closing, must not stop the reading of codes. */
async function callSafely(call: () => unknown): Promise<void> {
  try {
    // `await` also catches the rejection of an async listener, not just a direct throw.
    await call();
  } catch (error) {
    log('страница не получила событие:', errorText(error));
  }
}
