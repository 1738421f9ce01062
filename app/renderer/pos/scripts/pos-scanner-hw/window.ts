/** While this window is open every scan is examined here, and none is sold. */
import { setShown } from '../../lib/dom.ts';
import { dropFocus } from '../../lib/focus.ts';
import { showWindow } from '../../lib/windows.ts';
import { defineWindow } from '../pos-keys/index.ts';
import { dropBurst, posScannerHwKeydown } from './check/capture.ts';
import { renderHistory, showTest } from './check/history.ts';
import { prepareBlock, revealDirectMode } from './direct/block.ts';
import { scanner, WINDOW } from './state.ts';
import { renderStatus } from './status.ts';

defineWindow(WINDOW, {
  close: closeScannerHwModal,
  closesBeside: true,
  keys: posScannerHwKeydown,
  scan: 'ignored',
  serial: 'ignored',
});

export async function openScannerHwModal(): Promise<void> {
  window.closeExtraFunctionsModal?.();
  const host = scanner();
  setShown('shwWebHint', !host);
  setShown('shwModeBlock', Boolean(host));
  if (host) await prepareBlock(host);
  renderHistory();
  showTest('idle');
  dropFocus();
  showWindow(WINDOW);
  renderStatus();
  revealDirectMode();
}

export function closeScannerHwModal(): void {
  showWindow(WINDOW, false);
  showTest('idle');
  dropBurst();
  dropFocus();
}
