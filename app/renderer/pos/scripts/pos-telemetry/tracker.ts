/*
 * Sends events about the till to the server and holds back those that can't go out yet.
 * `startTracker` keeps the shared state in its closure: the times of recent events, a small buffer
 * and the desktop version. `track` drops repeats, adds till details, then sends or buffers the
 * event, and `flush` empties the buffer after a short delay. Start it before `DOMContentLoaded`,
 * because the first flush and the subscription to the host's events wait for that moment.
 */
import { isDesktop } from '../../lib/context.ts';
import { readStoredText } from '../../lib/storage.ts';

const ENDPOINT = '/api/pos-debug-event';
/** An event is dropped if an equal one was tracked less than this time ago. */
const DEBOUNCE_MS = 30_000;
const MAX_BUFFER = 20;
const MAX_FINGERPRINTS = 200;
const FLUSH_DELAY_MS = 1000;
/** In these stages the server has answered, so the connection was working. */
const ANSWERED_STAGES = ['offline_sales_rejected', 'offline_sales_bad_response'];

type Details = Record<string, unknown>;

interface TelemetryPayload {
  event_type: string;
  details: Details;
  app_version: string;
  user_agent: string;
}

export interface Tracker {
  track(eventType: string, details?: Details): void;
  flush(): void;
}

export function startTracker(): Tracker {
  const appVersion = typeof POS_STATIC_VERSION === 'undefined' ? '' : (POS_STATIC_VERSION ?? '');
  const lastSent = new Map<string, number>();
  let buffer: TelemetryPayload[] = [];
  let flushScheduled = false;
  let desktopVersion = '';

  function track(eventType: string, details: Details = {}): void {
    if (!eventType || readStoredText('posDebugDisabled') === '1') return;
    noteConnectionError(eventType, details);
    if (noteEventAndCheckRepeat(eventType, details)) return;
    const payload = {
      event_type: eventType,
      details: addTillDetails(details),
      app_version: appVersion,
      user_agent: navigator.userAgent || '',
    };
    // `sendEvent` turns every failure into `false` and never rejects, so no `catch` is needed
    // here.
    if (isOffline()) keepForLater(payload);
    else sendEvent(payload).then((sent) => sent || keepForLater(payload));
  }

  function noteEventAndCheckRepeat(eventType: string, details: Details): boolean {
    const now = Date.now();
    const key = eventFingerprint(eventType, details);
    const last = lastSent.get(key);
    // A repeat doesn't renew the stored time. Of equal events at 0, 20 and 40 seconds, the first
    // and the last pass.
    if (last !== undefined && now - last < DEBOUNCE_MS) return true;
    lastSent.set(key, now);
    // Old entries are removed only when the map has grown past the limit, and only those older
    // than 150 seconds. During a burst it may therefore hold more than 200.
    if (lastSent.size > MAX_FINGERPRINTS) {
      for (const [old, at] of lastSent) if (now - at > 5 * DEBOUNCE_MS) lastSent.delete(old);
    }
    return false;
  }

  function addTillDetails(details: Details): Details {
    // A copy, so that the caller's object stays unchanged. Values that the caller has set itself
    // win over the ones added here.
    const all = { ...details };
    if (desktopVersion && !all.desktop_version) all.desktop_version = desktopVersion;
    if (isDesktop() && !('local_search' in all))
      all.local_search = readStoredText('localSearchMode') === 'true';
    return all;
  }

  function keepForLater(payload: TelemetryPayload): void {
    if (buffer.length < MAX_BUFFER) buffer.push(payload);
  }

  function flush(): void {
    if (flushScheduled || buffer.length === 0 || isOffline()) return;
    flushScheduled = true;
    setTimeout(() => {
      flushScheduled = false;
      // The buffer is replaced before sending, so an event kept from now on goes into the new one
      // and waits for the next flush.
      const waitingEvents = buffer;
      buffer = [];
      for (const payload of waitingEvents) sendEvent(payload);
    }, FLUSH_DELAY_MS);
  }

  const host = window.DesktopBridge;
  host?.getAppVersion?.().then(
    (version) => (desktopVersion = version || ''),
    () => undefined,
  );
  window.addEventListener('online', flush);
  document.addEventListener('DOMContentLoaded', () => {
    flush();
    // The server accepts events only from its own POS page, so the page sends the host's events.
    host?.onPosDebugEvent?.((event) => {
      // Through `track`, so the host's events follow the same rules for repeats and details.
      if (event?.event_type) track(event.event_type, event.details);
    });
  });
  return { track, flush };
}

/**
 * `JSON.stringify` throws on a circular object or a BigInt. Then the type alone is the key, and
 * all such events of one type count as equal.
 */
function eventFingerprint(eventType: string, details: Details): string {
  try {
    return `${eventType}|${JSON.stringify(details)}`;
  } catch {
    return eventType;
  }
}

/** In an ordinary browser, only a missing network stops events. A failed health check doesn't. */
function isOffline(): boolean {
  return (isDesktop() && isOnline === false) || navigator.onLine === false;
}

function noteConnectionError(eventType: string, details: Details): void {
  if (eventType !== 'pos.sync.failed' && eventType !== 'pos.sync.timeout') return;
  if (!ANSWERED_STAGES.includes(String(details.stage))) window.posConn?.noteError(details);
}

/** Sends a beacon if possible, because the browser sends it even while the page is closing. */
async function sendEvent(payload: TelemetryPayload): Promise<boolean> {
  try {
    const body = JSON.stringify(payload);
    // `true` means only that the browser has queued the beacon. If it refuses or has no beacons,
    // `fetch` is tried.
    if (navigator.sendBeacon?.(ENDPOINT, new Blob([body], { type: 'application/json' }))) return true;
    const response = await fetch(ENDPOINT, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      credentials: 'same-origin',
      keepalive: true,
      body,
    });
    return response.ok;
  } catch {
    return false;
  }
}
