/** Sends an event to the shop's support, if the page has telemetry. An error must not disturb a sale. */
export function trackEvent(type: string, details: Record<string, unknown>): void {
  try {
    window.posDebugTrack?.(type, details);
  } catch {
    // The event is lost. The till works without it.
  }
}
