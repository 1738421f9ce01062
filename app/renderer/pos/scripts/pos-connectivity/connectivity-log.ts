/**
 * Records when the till was offline. An episode is the time in which the page showed "offline". The open
 * episode is kept in the page's storage, so it survives a reload and a restart. A closed episode waits in a
 * queue until the server has confirmed its id.
 */

import { isRecord } from '../../../../records/result.ts';
import { isDesktop } from '../../lib/context.ts';
import { askServer, replyError } from '../../lib/server.ts';
import { readStoredJson, readStoredText, writeStoredJson } from '../../lib/storage.ts';

const ENDPOINT = '/api/pos-connectivity';
const KEY_OPEN = 'posConn.open';
const KEY_QUEUE = 'posConn.queue';
const HEARTBEAT_MS = 15_000;
/** After a longer silence the till was closed or asleep, so the true end of the episode is unknown. */
const STALE_MS = 150_000;
const MIN_EPISODE_MS = 1000;
/** An error counts as a possible cause of an episode if it came at most this long before the episode. */
const ERROR_WINDOW_MS = 90_000;
const MAX_QUEUE = 50;
const QUEUE_TTL_MS = 30 * 24 * 3600 * 1000;
const BATCH = 20;
const SEND_TIMEOUT_MS = 10_000;
const FLUSH_EVERY_TICKS = 4;

/** All times are in milliseconds since 1970, by this computer's clock. */
interface OpenEpisode {
  id: string;
  started_at: number;
  last_alive_at: number;
  /** The computer itself had no network, during the episode or shortly before it. */
  os_seen: boolean;
  os_off_ms: number;
  first_error: string | null;
  last_error: string | null;
  errors_n: number;
  started_on_load: boolean;
  reloaded: boolean;
  os_prev_off: boolean;
  last_sample_at: number;
}

interface ClosedEpisode {
  id: string;
  started_at: number;
  ended_at: number;
  end_kind: 'online' | 'reload' | 'unknown';
  unknown_tail_ms: number | null;
  os_offline_seen: boolean;
  os_offline_ms: number;
  first_error: string | null;
  last_error: string | null;
  errors_n: number;
  started_on_load: boolean;
}

export interface ConnectivityLog {
  /**
   * Call it with every report of the online state. A repeated "offline" shows that the till is still running.
   */
  observe(online: boolean): void;
  /** Notes a sync error as a possible cause of an episode. */
  noteError(details: { error?: unknown }): void;
  /** Sends the closed episodes now if the till is online. */
  flush(): void;
  /** Returns the current state, for support. */
  peek(): { open: OpenEpisode | null; queue: ClosedEpisode[]; state: boolean | null };
}

export function startConnectivityLog(): ConnectivityLog {
  let lastOnline: boolean | null = null;
  let lastOsOfflineAt = 0;
  let lastError: { text: string; at: number } | null = null;
  let isSending = false;
  let ticks = 0;
  let desktopVersion = '';
  let registerLabel = '';

  const isDisabled = () => readStoredText('posDebugDisabled') === '1';
  const readOpenEpisode = () => {
    const stored = readStoredJson<OpenEpisode>(KEY_OPEN);
    return isRecord(stored) ? stored : null;
  };
  const saveOpenEpisode = (episode: OpenEpisode | null) => writeStoredJson(KEY_OPEN, episode);
  const readQueue = (): ClosedEpisode[] => {
    const stored = readStoredJson<ClosedEpisode[]>(KEY_QUEUE);
    return Array.isArray(stored) ? stored : [];
  };
  const lastAliveAt = (episode: OpenEpisode) => episode.last_alive_at || episode.started_at;
  const isStale = (episode: OpenEpisode, now: number) => now - lastAliveAt(episode) > STALE_MS;

  function sampleNetwork(episode: OpenEpisode, now: number): void {
    const off = navigator.onLine === false;
    if (off) {
      episode.os_seen = true;
      lastOsOfflineAt = now;
    }
    if (episode.os_prev_off && episode.last_sample_at) {
      // Add at most two heartbeats. Otherwise the whole time in which the computer slept would be counted.
      episode.os_off_ms += Math.min(2 * HEARTBEAT_MS, Math.max(0, now - episode.last_sample_at));
    }
    episode.os_prev_off = off;
    episode.last_sample_at = now;
  }

  function openNewEpisode(now: number, onLoad: boolean): void {
    const cause = lastError && now - lastError.at < ERROR_WINDOW_MS ? lastError.text : null;
    const episode: OpenEpisode = {
      id: createEpisodeId(now),
      started_at: now,
      last_alive_at: now,
      os_seen: lastOsOfflineAt > 0 && now - lastOsOfflineAt < ERROR_WINDOW_MS,
      os_off_ms: 0,
      first_error: cause,
      last_error: cause,
      errors_n: cause ? 1 : 0,
      started_on_load: onLoad,
      reloaded: false,
      os_prev_off: false,
      last_sample_at: 0,
    };
    sampleNetwork(episode, now);
    saveOpenEpisode(episode);
  }

  function closeEpisode(episode: OpenEpisode, now: number): void {
    const isEndUnseen = isStale(episode, now);
    const ended = isEndUnseen ? lastAliveAt(episode) : now;
    saveOpenEpisode(null);
    if (ended - episode.started_at < MIN_EPISODE_MS) return;
    const closed: ClosedEpisode = {
      id: episode.id,
      started_at: episode.started_at,
      ended_at: ended,
      end_kind: isEndUnseen ? 'unknown' : episode.reloaded ? 'reload' : 'online',
      unknown_tail_ms: isEndUnseen ? now - ended : null,
      os_offline_seen: Boolean(episode.os_seen),
      os_offline_ms: episode.os_off_ms || 0,
      first_error: episode.first_error,
      last_error: episode.last_error,
      errors_n: episode.errors_n || 0,
      started_on_load: Boolean(episode.started_on_load),
    };
    const kept = [...readQueue(), closed].filter((record) => record.ended_at > now - QUEUE_TTL_MS);
    writeStoredJson(KEY_QUEUE, kept.slice(-MAX_QUEUE));
  }

  function markAlive(): void {
    const episode = lastOnline === false ? readOpenEpisode() : null;
    if (!episode) return;
    const now = Date.now();
    episode.last_alive_at = now;
    sampleNetwork(episode, now);
    saveOpenEpisode(episode);
  }

  function observe(reported: boolean): void {
    if (isDisabled()) return;
    const online = Boolean(reported);
    const isFirstReport = lastOnline === null;
    const now = Date.now();
    lastOnline = online;
    let episode = readOpenEpisode();
    if (episode && isFirstReport) {
      episode.reloaded = true;
      if (!online && isStale(episode, now)) {
        closeEpisode(episode, now);
        episode = null;
      }
    }
    if (online) {
      if (episode) closeEpisode(episode, now);
      if (episode || isFirstReport) setTimeout(flush, 1500);
    } else if (episode) {
      saveOpenEpisode(episode);
      markAlive();
    } else openNewEpisode(now, isFirstReport);
  }

  function noteError(details: { error?: unknown }): void {
    const text = String(details?.error ?? '').slice(0, 150);
    if (isDisabled() || !text) return;
    lastError = { text, at: Date.now() };
    const episode = readOpenEpisode();
    if (!episode) return;
    episode.first_error ??= text;
    episode.last_error = text;
    episode.errors_n = (episode.errors_n || 0) + 1;
    saveOpenEpisode(episode);
  }

  function runHeartbeat(): void {
    ticks += 1;
    if (lastOnline === false) {
      const now = Date.now();
      const episode = readOpenEpisode();
      if (episode && isStale(episode, now)) {
        closeEpisode(episode, now);
        openNewEpisode(now, false);
      } else markAlive();
    } else if (lastOnline && ticks % FLUSH_EVERY_TICKS === 0) flush();
  }

  async function flush(): Promise<void> {
    const batch = readQueue().slice(0, BATCH);
    if (isDisabled() || isSending || lastOnline !== true || navigator.onLine === false || !batch.length)
      return;
    isSending = true;
    let hasMore = false;
    try {
      const answer = await sendEpisodes(batch);
      const settled = new Set([...(answer.accepted ?? []), ...(answer.rejected ?? [])]);
      // Read the queue again, because another episode may have been added to it.
      const rest = readQueue().filter((record) => !settled.has(record.id));
      writeStoredJson(KEY_QUEUE, rest);
      hasMore = rest.length > 0 && batch.length === BATCH;
    } catch {
      // All episodes stay in the queue for the next try. By their ids the server counts none of them twice.
    }
    isSending = false;
    if (hasMore) setTimeout(flush, 500);
  }

  async function sendEpisodes(
    episodes: ClosedEpisode[],
  ): Promise<{ accepted?: string[]; rejected?: string[] }> {
    const reply = await askServer<{ ok: boolean; accepted: string[]; rejected: string[] }>(ENDPOINT, {
      timeoutMs: SEND_TIMEOUT_MS,
      notesFailure: false,
      body: {
        episodes,
        client_now: Date.now(),
        source: isDesktop() ? 'desktop' : 'web',
        desktop_version: desktopVersion,
        register_label: registerLabel,
        app_version: typeof POS_STATIC_VERSION === 'undefined' ? '' : (POS_STATIC_VERSION ?? ''),
      },
    });
    if (!reply.ok || reply.answer.ok !== true) throw replyError(reply);
    return reply.answer;
  }

  window.addEventListener('offline', () => {
    lastOsOfflineAt = Date.now();
    markAlive();
  });
  window.addEventListener('online', markAlive);
  setInterval(runHeartbeat, HEARTBEAT_MS);
  const host = window.DesktopBridge;
  host?.getAppVersion?.().then((version) => (desktopVersion = version || ''), ignoreError);
  host?.getConfig?.().then((config) => {
    registerLabel = String(config.cash_register_name || config.cash_register_id || '');
  }, ignoreError);

  return {
    observe,
    noteError,
    flush,
    peek: () => ({ open: readOpenEpisode(), queue: readQueue(), state: lastOnline }),
  };
}

function createEpisodeId(now: number): string {
  // `randomUUID` is missing if the page comes from another computer over plain HTTP.
  return crypto.randomUUID?.() ?? `x${now.toString(36)}-${Math.random().toString(36).slice(2, 22)}`;
}

function ignoreError(): void {}
