/** For the hosts that leave the key to the page. */
export function listenToFullscreenKey(): void {
  document.addEventListener('keydown', (event) => {
    if (event.key !== 'F11') return;
    event.preventDefault();
    window.DesktopBridge?.toggleFullscreen?.();
  });
}
