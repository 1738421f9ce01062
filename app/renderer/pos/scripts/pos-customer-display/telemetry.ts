import { trackEvent } from '../../lib/track-event.ts';
import { availablePorts, displayBridge, PROBE_MAX_PORTS } from './host.ts';

export function trackDisplay(event: 'diag' | 'test' | 'probe', details: Record<string, unknown>): void {
  trackEvent(`pos.cd.${event}`, { register: window.posScannerRegister ?? '', ...details });
}

/** Sends support the data that shows whether the port or its driver is missing. Never throws. */
export async function sendDiagnostics(
  trigger: 'start' | 'open' | 'save',
  extra: { error?: string } = {},
): Promise<void> {
  const host = displayBridge();
  if (!host || !window.posDebugTrack) return;
  try {
    const ports = await availablePorts(host);
    const status = await host.status();
    const { enabled, port = '' } = await host.getConfig();
    trackDisplay('diag', {
      trigger,
      enabled,
      port,
      is_open: status.is_open,
      open_port: status.port ?? '',
      driver: status.serial_driver_loaded,
      load_error: status.load_error?.slice(0, 160) ?? '',
      port_in_system: ports.length > 0 ? ports.some(({ path }) => path === port) : null,
      ports: ports.slice(0, PROBE_MAX_PORTS).map(({ path, manufacturer, vendorId, productId }) => ({
        path,
        mfr: manufacturer.slice(0, 40),
        vid: vendorId,
        pid: productId,
      })),
      ...extra,
    });
  } catch {
    // Ignore the error, because the next report has the same information.
  }
}
