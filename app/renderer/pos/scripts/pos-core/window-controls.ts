import { findById, setShown, setText } from '../../lib/dom.ts';
import { readStoredText, writeStoredText } from '../../lib/storage.ts';

const ZOOM_KEY = 'posZoomLevel';

/** The host switches the main window to full screen and remembers that. In a browser the page does it. */
export function toggleFullscreen(): void {
  const host = window.DesktopBridge;
  if (host?.toggleFullscreen) host.toggleFullscreen();
  else if (document.fullscreenElement) document.exitFullscreen();
  else document.documentElement.requestFullscreen();
}

/** Updates the button after the browser has entered or left full screen. */
export function updateFullscreenButton(): void {
  const button = document.querySelector<HTMLElement>('.pos-fullscreen-btn') ?? findById('fullscreenBtn');
  if (!button) return;
  const isFullscreen = Boolean(document.fullscreenElement);
  button.hidden = isFullscreen;
  button.classList.toggle('is-fullscreen', isFullscreen);
  button.title = isFullscreen ? 'Выйти из полноэкранного режима' : 'Полноэкранный режим (F11)';
  const icon = findById('fullscreenIcon')?.classList;
  icon?.toggle('icon-minimize', isFullscreen);
  icon?.toggle('icon-maximize', !isFullscreen);
}

export function toggleWindowMode(): void {
  window.DesktopBridge?.toggleFullscreen?.();
}

export function updateWindowModeLabel(isFullscreen: boolean): void {
  setText('windowModeLabel', isFullscreen ? 'Оконный режим' : 'На весь экран');
}

export function minimizeApp(): void {
  window.DesktopBridge?.minimizeWindow?.();
}

export async function initZoom(): Promise<void> {
  const host = window.DesktopBridge;
  if (!host?.getZoom) return;
  const storedPercent = Number(readStoredText(ZOOM_KEY));
  const percent = storedPercent || 100;
  // The online and the offline page each remember a zoom. The main window still has the last page's zoom.
  if (storedPercent || (await host.getZoom()) !== 1) await host.setZoom?.(percent / 100);
  updateZoomDisplay(percent);
}

/** Changes the zoom by `delta` percent. 0 restores the normal size. */
export async function changeZoom(delta: number): Promise<void> {
  const host = window.DesktopBridge;
  if (!host?.setZoom) return;
  const percent = delta
    ? Math.min(150, Math.max(80, (Number(readStoredText(ZOOM_KEY)) || 100) + delta))
    : 100;
  await host.setZoom(percent / 100);
  writeStoredText(ZOOM_KEY, delta ? String(percent) : null);
  updateZoomDisplay(percent);
}

export function updateZoomDisplay(percent: number): void {
  setText('zoomValue', `${percent}%`);
}

export function initUpdateListener(): void {
  window.DesktopBridge?.onUpdateAvailable?.((update) => {
    pendingUpdate = update;
    showUpdateBadges();
  });
}

export function showUpdateBadges(): void {
  setShown('updateBadge', true);
  setShown('updateBadgeInner', true);
}

export function hideUpdateBadges(): void {
  setShown('updateBadge', false);
  setShown('updateBadgeInner', false);
  pendingUpdate = null;
}
