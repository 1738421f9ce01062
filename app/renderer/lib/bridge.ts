import type { DesktopBridge } from '../../bridge/contract.ts';

declare global {
  interface Window {
    /** Missing in an ordinary browser, and on every page until the host has installed it. */
    DesktopBridge?: DesktopBridge;
  }
}

/** The bridge as a page of the program sees it. An older host may lack newer methods: test for them first. */
export type Host = Required<DesktopBridge>;

/** Calls `callback` when the page has its bridge. The page's script may start before that. */
export function whenBridgeReady(callback: (host: Host) => void): void {
  if (window.DesktopBridge) callback(window.DesktopBridge as Host);
  else {
    window.addEventListener('DesktopBridgeReady', () => callback(window.DesktopBridge as Host), {
      once: true,
    });
  }
}
