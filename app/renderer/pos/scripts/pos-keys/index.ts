/**
 * Every key that is pressed on the page: scans, hotkeys and the keys of open windows. It loads first, since the
 * other scripts define their windows here, and so imports from none of them.
 */
import { feelBothFingers } from '../../../lib/two-fingers.ts';
import { watchGathered } from './gather.ts';
import { watchTouches } from './touch.ts';

export { gatheredText, isCodeUnderWay, posDeliverScannedCode, takeGathered } from './gather.ts';
export { closeHotkeysHelp, openHotkeysHelp, toggleHotkeysHelp } from './help.ts';
export { openQtyModalFromHotkey, reloadPosFromHotkey } from './hotkeys.ts';
export { tellIgnored } from './ignored.ts';
export { resetPaymentScanGuard } from './number.ts';
export { defineWindow } from './registry.ts';
export { handleKeydown } from './router.ts';
export { endKeyRun, expectLateEnter, forgetKeys, keyRun, keyRunFrom } from './run.ts';
export {
  _collectScan,
  _deliverScannedValue,
  _flushScannerBuffer,
  searchScannedGoods,
} from './scanner.ts';
export { isSecondTouch } from './touch.ts';

watchTouches();
feelBothFingers();
watchGathered();
