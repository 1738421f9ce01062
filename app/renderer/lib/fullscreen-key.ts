/** For hosts that don't handle F11 themselves. */
export function listenToFullscreenKey(): void {
  document.addEventListener('keydown', (event) => {
    if (event.key !== 'F11') return;
    event.preventDefault();
    window.DesktopBridge?.toggleFullscreen?.();
  });
}
