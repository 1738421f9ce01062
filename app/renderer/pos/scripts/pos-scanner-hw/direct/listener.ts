/** Codes from the scanner's serial port. They come even when another program has the focus. */
import type { ScannerCode } from '../../../../../devices/scanner/records.ts';
import { pause } from '../../../../lib/pause.ts';
import { isWindowOpen } from '../../../lib/windows.ts';
import { showToast } from '../../pos-core/index.ts';
import { posDeliverScannedCode } from '../../pos-keys/index.ts';
import { keepEarlyProduct } from '../../pos-search/index.ts';
import { addReport } from '../check/history.ts';
import { SCANNER_WINDOW, scannerBridge } from '../state.ts';
import { showPortState } from './controls.ts';

const LOST_NOTICE_MS = 10_000;
/**
 * Milliseconds from the start of the page until the check for a closed port. Some ports appear late, but by
 * then the host has opened them, too.
 */
const START_MS = 15_000;

export function listenToPort(): void {
  const group = window.DesktopBridge?.scanner;
  group?.onCode?.(handleSerialCode);
  group?.onLost?.(({ port }) => {
    const host = scannerBridge();
    if (host && isWindowOpen(SCANNER_WINDOW)) return void showPortState(host);
    const advice =
      'Проверьте кабель. Если он теперь в другом разъёме: ДОП. ФУНКЦИИ → Сканер → «Найти сканер»';
    showToast(`Сканер отключился от ${port}. ${advice}`, 'warning', LOST_NOTICE_MS);
  });
}

/** Without its port the scanner only beeps, and no goods appear. So a notice tells the cashier. */
export async function warnOfClosedPort(): Promise<void> {
  await pause(START_MS);
  const host = scannerBridge();
  const config = await host?.getConfig().catch(() => undefined);
  if (!host || config?.mode !== 'serial' || isWindowOpen(SCANNER_WINDOW)) return;
  const status = await host.status().catch(() => undefined);
  if (!status || status.is_open || !status.last_error) return;
  const [why] = status.last_error.split(' Подробно: ');
  showToast(`Сканер не работает. ${why} ДОП. ФУНКЦИИ → Сканер`, 'warning', LOST_NOTICE_MS);
}

function handleSerialCode(scan: Partial<ScannerCode> | undefined): void {
  if (!scan?.code) return;
  if (!isWindowOpen(SCANNER_WINDOW)) {
    if (scan.product !== undefined) keepEarlyProduct(scan.code, scan.product);
    posDeliverScannedCode(scan.code, 'serial');
    return;
  }
  addReport({
    code: scan.code,
    at: Date.now(),
    cable: { port: scan.port ?? '', baud: scan.baud ?? '' },
    ms: 0,
    perChar: 0,
    maxGap: 0,
    repeats: 0,
    enter: scan.reason === 'suffix',
    focus: document.hasFocus(),
  });
}
