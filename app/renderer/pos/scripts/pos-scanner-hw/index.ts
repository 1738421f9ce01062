/** The barcode scanner: the cursor that waits for scans, the statistics, and the scanner window. */
import { setShown } from '../../lib/dom.ts';
import { watchBursts } from './bursts.ts';
import { listenToPort, warnOfClosedPort } from './direct/listener.ts';
import { startFocusKeeper } from './focus-keeper.ts';
import { startTelemetry } from './telemetry.ts';

export { posInputWasScanSpeed } from './bursts.ts';
export { posScannerHwKeydown, startScannerHwTest } from './check/capture.ts';
export { copyScannerHwReport } from './check/copy-report.ts';
export { clearScannerHwHistory } from './check/history.ts';
export { posScanNoteRepeat, posScannerHwNote } from './count-scans.ts';
export { findScannerPort, probeScannerPort } from './direct/find-port.ts';
export {
  cancelScannerDirectMode,
  onScannerHwModeChange,
  saveScannerHwConfig,
} from './direct/save-settings.ts';
export { setScannerFocusKeeper } from './focus-keeper.ts';
export { showScannerDevices } from './keyboards.ts';
export { closeScannerHwModal, openScannerHwModal } from './window.ts';

// Waits until the page is parsed, because these steps look for its elements.
document.addEventListener('DOMContentLoaded', () => {
  setShown('scannerHwBtn', true);
  // Subscribes before the delayed check below, so codes that arrive during its wait are handled.
  listenToPort();
  // Not awaited, because it pauses for 15 seconds before it asks about the port. Waiting for it
  // would hold back the cursor keeper and the other steps.
  void warnOfClosedPort();
  watchBursts();
  startFocusKeeper();
  startTelemetry();
});
