/** How scans reach the till: their statistics, the cursor that waits for them, and the window that checks them. */
import { setShown } from '../../lib/dom.ts';
import { watchBursts } from './bursts.ts';
import { listenToPort, reportDeadPort } from './direct/listener.ts';
import { startFocusKeeper } from './focus-keeper.ts';
import { startTelemetry } from './telemetry.ts';

export { posInputWasScanSpeed } from './bursts.ts';
export { posScannerHwKeydown, startScannerHwTest } from './check/capture.ts';
export { copyScannerHwReport } from './check/copy.ts';
export { clearScannerHwHistory } from './check/history.ts';
export { findScannerPort, probeScannerPort } from './direct/listen.ts';
export { cancelScannerDirectMode, onScannerHwModeChange, saveScannerHwConfig } from './direct/save.ts';
export { setScannerFocusKeeper } from './focus-keeper.ts';
export { showScannerDevices } from './keyboards.ts';
export { posScanNoteRepeat, posScannerHwNote } from './notes.ts';
export { closeScannerHwModal, openScannerHwModal } from './window.ts';

document.addEventListener('DOMContentLoaded', () => {
  setShown('scannerHwBtn', true);
  listenToPort();
  void reportDeadPort();
  watchBursts();
  startFocusKeeper();
  startTelemetry();
});
