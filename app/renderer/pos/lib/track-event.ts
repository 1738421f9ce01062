/** An event for the shop's support, on a page that sends any. Telemetry never disturbs a sale. */
export function trackEvent(type: string, details: Record<string, unknown>): void {
  try {
    window.posDebugTrack?.(type, details);
  } catch {
    // Nobody waits for it.
  }
}
