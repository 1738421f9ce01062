/**
 * The scanner window. While it is open, every scan is checked here, and no goods are added to the receipt.
 */
import { setShown } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { setWindowOpen } from '../../lib/windows.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { dropBurst, posScannerHwKeydown } from './check/capture.ts';
import { renderHistory, setTestState } from './check/history.ts';
import { loadControls, revealDirectMode } from './direct/controls.ts';
import { SCANNER_WINDOW, scannerBridge } from './state.ts';
import { renderStatus } from './status.ts';

// `closeScannerHwModal` is a function declaration, so it already exists here although it stands
// further down.
defineWindow(SCANNER_WINDOW, {
  close: closeScannerHwModal,
  closesOnOutsideTouch: true,
  keys: posScannerHwKeydown,
  scan: 'ignored',
  serial: 'ignored',
});

export async function openScannerHwModal(): Promise<void> {
  window.closeExtraFunctionsModal?.();
  const host = scannerBridge();
  // Without a host, the hint is shown in place of the mode block.
  setShown('shwWebHint', !host);
  setShown('shwModeBlock', Boolean(host));
  // The window opens only after the controls have loaded. If `loadControls` rejects, this function
  // rejects too and the window stays closed.
  if (host) await loadControls(host);
  renderHistory();
  setTestState('idle');
  dropFocus();
  setWindowOpen(SCANNER_WINDOW);
  // This must follow `setWindowOpen`, because `renderStatus` returns at once while the window is
  // closed.
  renderStatus();
  revealDirectMode();
}

export function closeScannerHwModal(): void {
  setWindowOpen(SCANNER_WINDOW, false);
  setTestState('idle');
  dropBurst();
  dropFocus();
}
