/**
 * Handles every key that is pressed on the page: scans, hotkeys and the keys of open windows. The other
 * scripts define their windows here, so this script loads first and imports from none of them.
 */
import { feelBothFingers } from '../../../lib/two-fingers.ts';
import { warnOfSerialScansWhileLoading } from './ignored-scans.ts';
import { noteKeysWhileLoading } from './key-run.ts';
import { addMissingWindows } from './missing-windows.ts';
import { watchSearchField } from './search-buffer.ts';
import { watchTouches } from './touch.ts';

export { closeHotkeysHelp, openHotkeysHelp, toggleHotkeysHelp } from './help.ts';
export { openQtyModalFromHotkey, reloadPosFromHotkey } from './hotkeys.ts';
export { showIgnoredScanNotice } from './ignored-scans.ts';
export { endKeyRun, expectLateEnter, forgetKeys, hasMissedCode, keyRun, keyRunFrom } from './key-run.ts';
export { resetPaymentScanGuard } from './number-keys.ts';
export { handleKeydown } from './router.ts';
export {
  _collectScan,
  _deliverScannedValue,
  _flushScannerBuffer,
  searchScannedGoods,
} from './scanner.ts';
export {
  bufferedSearchText,
  isCodeBeingTyped,
  posDeliverScannedCode,
  takeBufferedSearchText,
} from './search-buffer.ts';
export { isSecondTouch } from './touch.ts';
export { defineWindow } from './window-registry.ts';

noteKeysWhileLoading();
warnOfSerialScansWhileLoading();
addMissingWindows();
watchTouches();
feelBothFingers();
watchSearchField();
