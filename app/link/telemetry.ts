import type { Host, Telemetry } from '../host.ts';
import { errorText } from '../records/result.ts';
import { isAbortedRequestError } from '../server/http.ts';

/**
 * Sends events to the shop's support. The server accepts them only from its own POS page, so the host passes
 * them to the current page. If that is another page, the events are lost, because nothing is stored here.
 */
export function createTelemetry(host: Pick<Host, 'window'>): Telemetry {
  function trackDebugEvent(eventType: string, details: Record<string, unknown> = {}): void {
    try {
      host.window.push('pos-debug-event', { event_type: eventType, details });
    } catch {
      // The caller must go on, even if its event is lost.
    }
  }

  function trackSyncError(stage: string, endpoint: string, error: unknown): void {
    if (isAbortedRequestError(error)) return;
    const message = errorText(error ?? '');
    const eventType = message === 'Request timeout' ? 'pos.sync.timeout' : 'pos.sync.failed';
    trackDebugEvent(eventType, { stage, endpoint, error: message.slice(0, 200) });
  }

  /** Only a page of the server can send events. The till's own pages have no session on the server. */
  const isHeard = () => /^https?:/.test(host.window.current()?.url() ?? '');

  return { trackDebugEvent, trackSyncError, isHeard };
}
