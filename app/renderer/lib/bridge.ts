import type { DesktopBridge } from '../../bridge/contract.ts';

declare global {
  interface Window {
    /** Absent in the browser edition, and until the host has installed it. */
    DesktopBridge?: DesktopBridge;
  }
}

/** The host as a local page sees it; of methods that an older host may lack the page tests the presence. */
export type Host = Required<DesktopBridge>;

/** Calls `callback` once the page has its bridge, which may come later than the page's script. */
export function whenBridgeReady(callback: (host: Host) => void): void {
  if (window.DesktopBridge) callback(window.DesktopBridge as Host);
  else {
    window.addEventListener('DesktopBridgeReady', () => callback(window.DesktopBridge as Host), {
      once: true,
    });
  }
}
