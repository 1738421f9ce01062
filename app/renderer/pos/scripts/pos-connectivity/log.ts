/**
 * An episode is a stretch of time in which the page showed "offline". The open one lives in the page's storage,
 * so it survives a reload and a restart; a closed one waits in a queue until the server has confirmed its id.
 */

import { isRecord } from '../../../../records/result.ts';
import { isDesktop } from '../../lib/context.ts';
import { askServer, troubleOf } from '../../lib/server.ts';
import { readJson, readText, writeJson } from '../../lib/storage.ts';

const ENDPOINT = '/api/pos-connectivity';
const KEY_OPEN = 'posConn.open';
const KEY_QUEUE = 'posConn.queue';
const HEARTBEAT_MS = 15_000;
/** Silent for longer: the till was closed or slept, and nobody saw the true end. */
const STALE_MS = 150_000;
const MIN_EPISODE_MS = 1000;
/** A sign of trouble this shortly before an episode belongs to it. */
const ERROR_WINDOW_MS = 90_000;
const MAX_QUEUE = 50;
const QUEUE_TTL_MS = 30 * 24 * 3600 * 1000;
const BATCH = 20;
const SEND_TIMEOUT_MS = 10_000;
const FLUSH_EVERY_TICKS = 4;

/** Times are this computer's clock in epoch milliseconds. */
interface OpenEpisode {
  id: string;
  started_at: number;
  last_alive_at: number;
  /** The operating system reported no network at all: cable, Wi-Fi or router. */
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
  /** The state that the page shows, on every report. */
  observe(online: boolean): void;
  /** A sync error of the host, as a possible cause. */
  noteError(details: { error?: unknown }): void;
  /** Sends closed episodes now, if the link allows it. */
  flush(): void;
  /** For support. */
  peek(): { open: OpenEpisode | null; queue: ClosedEpisode[]; state: boolean | null };
}

export function startConnectivityLog(): ConnectivityLog {
  let state: boolean | null = null;
  let lastOsOfflineAt = 0;
  let lastError: { text: string; at: number } | null = null;
  let sending = false;
  let ticks = 0;
  let desktopVersion = '';
  let registerLabel = '';

  const disabled = () => readText('posDebugDisabled') === '1';
  const openEpisode = () => {
    const stored = readJson<OpenEpisode>(KEY_OPEN);
    return isRecord(stored) ? stored : null;
  };
  const store = (episode: OpenEpisode | null) => writeJson(KEY_OPEN, episode);
  const queue = (): ClosedEpisode[] => {
    const stored = readJson<ClosedEpisode[]>(KEY_QUEUE);
    return Array.isArray(stored) ? stored : [];
  };
  const lastSign = (episode: OpenEpisode) => episode.last_alive_at || episode.started_at;
  const isStale = (episode: OpenEpisode, now: number) => now - lastSign(episode) > STALE_MS;

  function sample(episode: OpenEpisode, now: number): void {
    const off = navigator.onLine === false;
    if (off) {
      episode.os_seen = true;
      lastOsOfflineAt = now;
    }
    if (episode.os_prev_off && episode.last_sample_at) {
      // Two heartbeats at most, so that a sleep of the computer doesn't count whole.
      episode.os_off_ms += Math.min(2 * HEARTBEAT_MS, Math.max(0, now - episode.last_sample_at));
    }
    episode.os_prev_off = off;
    episode.last_sample_at = now;
  }

  function open(now: number, onLoad: boolean): void {
    const cause = lastError && now - lastError.at < ERROR_WINDOW_MS ? lastError.text : null;
    const episode: OpenEpisode = {
      id: newId(now),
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
    sample(episode, now);
    store(episode);
  }

  function close(episode: OpenEpisode, now: number): void {
    const unseen = isStale(episode, now);
    const ended = unseen ? lastSign(episode) : now;
    store(null);
    if (ended - episode.started_at < MIN_EPISODE_MS) return;
    const closed: ClosedEpisode = {
      id: episode.id,
      started_at: episode.started_at,
      ended_at: ended,
      end_kind: unseen ? 'unknown' : episode.reloaded ? 'reload' : 'online',
      unknown_tail_ms: unseen ? now - ended : null,
      os_offline_seen: Boolean(episode.os_seen),
      os_offline_ms: episode.os_off_ms || 0,
      first_error: episode.first_error,
      last_error: episode.last_error,
      errors_n: episode.errors_n || 0,
      started_on_load: Boolean(episode.started_on_load),
    };
    const kept = [...queue(), closed].filter((record) => record.ended_at > now - QUEUE_TTL_MS);
    writeJson(KEY_QUEUE, kept.slice(-MAX_QUEUE));
  }

  function touch(): void {
    const episode = state === false ? openEpisode() : null;
    if (!episode) return;
    const now = Date.now();
    episode.last_alive_at = now;
    sample(episode, now);
    store(episode);
  }

  function observe(reported: boolean): void {
    if (disabled()) return;
    const online = Boolean(reported);
    const first = state === null;
    const now = Date.now();
    state = online;
    let episode = openEpisode();
    if (episode && first) {
      episode.reloaded = true;
      if (!online && isStale(episode, now)) {
        close(episode, now);
        episode = null;
      }
    }
    if (online) {
      if (episode) close(episode, now);
      if (episode || first) setTimeout(flush, 1500);
    } else if (episode) {
      store(episode);
      touch();
    } else open(now, first);
  }

  function noteError(details: { error?: unknown }): void {
    const text = String(details?.error ?? '').slice(0, 150);
    if (disabled() || !text) return;
    lastError = { text, at: Date.now() };
    const episode = openEpisode();
    if (!episode) return;
    episode.first_error ??= text;
    episode.last_error = text;
    episode.errors_n = (episode.errors_n || 0) + 1;
    store(episode);
  }

  function tick(): void {
    ticks += 1;
    if (state === false) {
      const now = Date.now();
      const episode = openEpisode();
      if (episode && isStale(episode, now)) {
        close(episode, now);
        open(now, false);
      } else touch();
    } else if (state && ticks % FLUSH_EVERY_TICKS === 0) flush();
  }

  async function flush(): Promise<void> {
    const batch = queue().slice(0, BATCH);
    if (disabled() || sending || state !== true || navigator.onLine === false || !batch.length) return;
    sending = true;
    let more = false;
    try {
      const answer = await send(batch);
      const settled = new Set([...(answer.accepted ?? []), ...(answer.rejected ?? [])]);
      // Read again: another episode may have closed meanwhile.
      const rest = queue().filter((record) => !settled.has(record.id));
      writeJson(KEY_QUEUE, rest);
      more = rest.length > 0 && batch.length === BATCH;
    } catch {
      // Everything stays for the next try; the ids keep the server from counting twice.
    }
    sending = false;
    if (more) setTimeout(flush, 500);
  }

  async function send(episodes: ClosedEpisode[]): Promise<{ accepted?: string[]; rejected?: string[] }> {
    const reply = await askServer<{ ok: boolean; accepted: string[]; rejected: string[] }>(ENDPOINT, {
      timeoutMs: SEND_TIMEOUT_MS,
      noted: false,
      body: {
        episodes,
        client_now: Date.now(),
        source: isDesktop() ? 'desktop' : 'web',
        desktop_version: desktopVersion,
        register_label: registerLabel,
        app_version: typeof POS_STATIC_VERSION === 'undefined' ? '' : (POS_STATIC_VERSION ?? ''),
      },
    });
    if (!reply.ok || reply.answer.ok !== true) throw troubleOf(reply);
    return reply.answer;
  }

  window.addEventListener('offline', () => {
    lastOsOfflineAt = Date.now();
    touch();
  });
  window.addEventListener('online', touch);
  setInterval(tick, HEARTBEAT_MS);
  const host = window.DesktopBridge;
  host?.getAppVersion?.().then((version) => (desktopVersion = version || ''), ignore);
  host?.getConfig?.().then((config) => {
    registerLabel = String(config.cash_register_name || config.cash_register_id || '');
  }, ignore);

  return { observe, noteError, flush, peek: () => ({ open: openEpisode(), queue: queue(), state }) };
}

function newId(now: number): string {
  // Over plain http to another machine the page has no randomUUID.
  return crypto.randomUUID?.() ?? `x${now.toString(36)}-${Math.random().toString(36).slice(2, 22)}`;
}

function ignore(): void {}
