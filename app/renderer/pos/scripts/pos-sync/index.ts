/** Staying current: the extra functions with their two panels, updates of the program and the page, the way out. */
import { watchPage } from './reload/start.ts';
import { startMinVersionCheck } from './update/min-version.ts';
import { watchUpdates } from './update/notices.ts';

export { closeExtraFunctionsModal, openExtraFunctionsModal } from './extra-functions.ts';
export {
  _doExitPos,
  askBeforeLosingReceipt,
  closeExitConfirm,
  exitConfirmGo,
  exitConfirmHold,
  exitPos,
} from './leaving.ts';
export * from './panels/products.ts';
export * from './panels/sales.ts';
export * from './panels/tiles.ts';
export * from './panels/times.ts';
export { migrateServerDomain } from './reload/address-move.ts';
export { updatePosReloadVisibility } from './reload/button.ts';
export * from './reload/reload.ts';
export { checkPosStaticVersion } from './reload/version-watch.ts';
export { checkForAppUpdates, startDownload } from './update/download.ts';
export { runInstaller, syncBeforeInstall } from './update/install.ts';
export { checkMinCashierVersion, deferMinVersion, showMinVersionModal } from './update/min-version.ts';
export { _minVerLocked, comparePosVersions, getMinCashierVersion } from './update/minimum.ts';
export { runUpdateCheck, snoozeUpdate } from './update/notices.ts';
export { showUpdateModal } from './update/states.ts';
export { _updateUiBusy, closeUpdateModal } from './update/window.ts';

watchUpdates();
startMinVersionCheck();
watchPage();
