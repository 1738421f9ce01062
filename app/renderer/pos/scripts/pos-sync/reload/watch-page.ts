import { migrateServerDomain } from './address-move.ts';
import { _posVerOnRelay, _posVerRelayCovers, checkPosStaticVersion } from './page-version.ts';
import { updatePosReloadVisibility } from './reload-button.ts';

const POS_VERSION_CHECK_INTERVAL_MS = 30_000;

export function watchPageVersion(): void {
  const host = window.DesktopBridge;
  host?.onOnlineStatusChanged?.(updatePosReloadVisibility);
  document.addEventListener('DOMContentLoaded', () => {
    updatePosReloadVisibility();
    host?.onPosVer?.(_posVerOnRelay);
    setInterval(checkVersionAndMigrateAddress, POS_VERSION_CHECK_INTERVAL_MS);
  });
}

function checkVersionAndMigrateAddress(): void {
  if (!_posVerRelayCovers()) checkPosStaticVersion();
  migrateServerDomain();
  // The page may have missed a change of the connection, so update the reload button here, too.
  updatePosReloadVisibility();
}
