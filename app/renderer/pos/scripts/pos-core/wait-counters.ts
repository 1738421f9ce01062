/**
 * Counts how long searches and sales have waited for the server, and how often no usable answer came. The
 * counters of a day are kept in the page's storage and sent as telemetry. They contain no amounts, names or
 * codes.
 */

import { isRecord } from '../../../../records/result.ts';
import { isDesktop } from '../../lib/context.ts';
import { localDay } from '../../lib/format.ts';
import { readStoredJson, writeStoredJson } from '../../lib/storage.ts';
import { trackEvent } from '../../lib/track-event.ts';
import { posFlag } from './flags.ts';

const KEY = 'posWaitStats';
const FIRST_SEND_MS = 120_000;
const SEND_EVERY_MS = 600_000;

interface WaitCounters {
  day: string;
  /** 1 if something was counted since the counters were last sent. */
  _dirty?: number;
  [counter: string]: unknown;
}

/** Adds 1 to each of these counters. */
export function posWaitNote(kinds: string | string[]): void {
  if (!posFlag('conn_metrics')) return;
  try {
    const record = _posWaitLoad();
    for (const kind of [kinds].flat()) {
      if (kind) record[kind] = (Number(record[kind]) || 0) + 1;
    }
    writeStoredJson(KEY, { ...record, _dirty: 1 });
  } catch {
    // An error while counting must not disturb the till.
  }
}

/** Today's counters. Those of an earlier day are sent first, if they have changed since the last sending. */
function _posWaitLoad(): WaitCounters {
  const day = localDay(new Date());
  const storedCounters = readStoredJson<WaitCounters>(KEY);
  if (isRecord(storedCounters)) {
    if (storedCounters.day === day) return storedCounters;
    if (storedCounters._dirty) {
      writeStoredJson(KEY, { ...storedCounters, _dirty: 0 });
      _posWaitEmit(storedCounters);
    }
  }
  return { day };
}

function _posWaitEmit({ _dirty, ...counters }: WaitCounters): void {
  trackEvent('pos.conn.wait_summary', {
    ...counters,
    register: window.posScannerRegister ?? '',
    online: Boolean(isOnline),
  });
}

function _posWaitSend(): void {
  if (!posFlag('conn_metrics')) return;
  try {
    const record = _posWaitLoad();
    if (!record._dirty) return;
    _posWaitEmit(record);
    writeStoredJson(KEY, { ...record, _dirty: 0 });
  } catch {
    // The counters are still stored, so they are sent the next time.
  }
}

export function startSendingCounters(): void {
  setTimeout(_posWaitSend, FIRST_SEND_MS);
  setInterval(_posWaitSend, SEND_EVERY_MS);
}

/** Time-out, no connection, an answer that is no JSON, an error status, or something else. */
export function posNetErrKind(error: unknown): 'to' | 'net' | 'parse' | 'http' | 'oth' {
  if (!(error instanceof Error)) return 'oth';
  if (error.name === 'AbortError') return 'to';
  if (error instanceof TypeError) return 'net';
  if (error instanceof SyntaxError) return 'parse';
  return error.message.startsWith('HTTP ') ? 'http' : 'oth';
}

/** If no answer came, asks the host to check the connection now. An error status is an answer, too. */
export function posConnDoubt(error: unknown, source?: string): void {
  if (!isDesktop() || !posFlag('conn_doubt') || !['to', 'net'].includes(posNetErrKind(error))) return;
  window.DesktopBridge?.connDoubt?.(source ?? '').catch(() => undefined);
}
