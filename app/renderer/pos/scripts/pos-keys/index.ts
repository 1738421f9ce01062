/** Every key that is pressed on the page: scans, hotkeys and the keys of open windows. */
import { watchWithoutFocus } from './no-focus.ts';

export { closeHotkeysHelp, openHotkeysHelp, toggleHotkeysHelp } from './help.ts';
export { handleNoFocusKeydownCapture } from './no-focus.ts';
export { _handlePaymentModalKeydown, resetPaymentScanGuard } from './payment-guard.ts';
export { handleKeydown, openQtyModalFromHotkey, reloadPosFromHotkey } from './router.ts';
export { _collectScan, _deliverScannedValue, _flushScannerBuffer, posDeliverScannedCode } from './scanner.ts';

watchWithoutFocus();
