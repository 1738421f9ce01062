import { migrateServerDomain } from './address-move.ts';
import { updatePosReloadVisibility } from './button.ts';
import { _posVerOnRelay, _posVerRelayCovers, checkPosStaticVersion } from './version-watch.ts';

const POS_VERSION_CHECK_INTERVAL_MS = 30_000;

export function watchPage(): void {
  const host = window.DesktopBridge;
  host?.onOnlineStatusChanged?.(updatePosReloadVisibility);
  document.addEventListener('DOMContentLoaded', () => {
    updatePosReloadVisibility();
    host?.onPosVer?.(_posVerOnRelay);
    setInterval(tick, POS_VERSION_CHECK_INTERVAL_MS);
  });
}

function tick(): void {
  if (!_posVerRelayCovers()) checkPosStaticVersion();
  migrateServerDomain();
  // Makes up for a push that was missed.
  updatePosReloadVisibility();
}
