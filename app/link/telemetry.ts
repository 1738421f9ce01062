import type { Host, Telemetry } from '../host.ts';
import { errorText } from '../records/result.ts';
import { isAbortedRequestError } from '../server/http.ts';

/**
 * The shop server takes events only from its own POS page, so the host hands them to the page shown.
 * A page without the tracker lets them pass: nothing is kept here.
 */
export function createTelemetry(host: Pick<Host, 'window'>): Telemetry {
  function trackDebugEvent(eventType: string, details: Record<string, unknown> = {}): void {
    try {
      host.window.push('pos-debug-event', { event_type: eventType, details });
    } catch {
      // The work that raised the event must go on.
    }
  }

  function trackSyncError(stage: string, endpoint: string, error: unknown): void {
    if (isAbortedRequestError(error)) return;
    const message = errorText(error ?? '');
    const eventType = message === 'Request timeout' ? 'pos.sync.timeout' : 'pos.sync.failed';
    trackDebugEvent(eventType, { stage, endpoint, error: message.slice(0, 200) });
  }

  /** The till's own pages have no session with the server, and so no way for an event. */
  const isHeard = () => /^https?:/.test(host.window.current()?.url() ?? '');

  return { trackDebugEvent, trackSyncError, isHeard };
}
