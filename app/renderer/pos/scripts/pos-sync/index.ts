/**
 * The window of extra functions, the windows for the sync of products and sales, updates of the program and
 * the page, and the exit.
 */
import { watchPageVersion } from './reload/watch-page.ts';
import { startMinVersionCheck } from './update/check-min-version.ts';
import { watchUpdates } from './update/update-notices.ts';

export {
  _doExitPos,
  askBeforeLosingReceipt,
  closeExitConfirm,
  exitConfirmGo,
  exitConfirmHold,
  exitPos,
} from './exit-pos.ts';
export { closeExtraFunctionsModal, openExtraFunctionsModal } from './extra-functions.ts';
export * from './panels/products.ts';
export * from './panels/sales.ts';
export * from './panels/tiles.ts';
export * from './panels/times.ts';
export { migrateServerDomain } from './reload/address-move.ts';
export { checkPosStaticVersion } from './reload/page-version.ts';
export { updatePosReloadVisibility } from './reload/reload-button.ts';
export * from './reload/reload-page.ts';
export { checkMinCashierVersion, deferMinVersion, showMinVersionModal } from './update/check-min-version.ts';
export { checkForAppUpdates, startDownload } from './update/download.ts';
export { runInstaller, syncBeforeInstall } from './update/install.ts';
export { _minVerLocked, comparePosVersions, getMinCashierVersion } from './update/min-version-storage.ts';
export { runUpdateCheck, snoozeUpdate } from './update/update-notices.ts';
export { _updateUiBusy, closeUpdateModal } from './update/window.ts';
export { showUpdateModal } from './update/window-states.ts';

// These three calls run once, when this module is first loaded. The bodies of the imported and
// re-exported modules run before that, so the sync windows and their listeners for the online
// state are already registered. Importing this module again elsewhere doesn't start anything a
// second time.
watchUpdates();
startMinVersionCheck();
// A new module with work at its start can do it in its own body, as the sync windows do, or get a
// call here if it must wait for the others.
watchPageVersion();
