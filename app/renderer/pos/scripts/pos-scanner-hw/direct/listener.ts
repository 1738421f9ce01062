/** What the host hears on the cable, whichever window has the focus. */
import type { ScannerCode } from '../../../../../devices/scanner/records.ts';
import { pause } from '../../../../lib/pause.ts';
import { isOpen } from '../../../lib/windows.ts';
import { showToast } from '../../pos-core/index.ts';
import { posDeliverScannedCode } from '../../pos-keys/index.ts';
import { takeAhead } from '../../pos-search/index.ts';
import { pushReport } from '../check/history.ts';
import { scanner, WINDOW } from '../state.ts';
import { showPortState } from './block.ts';

const LOST_NOTICE_MS = 10_000;
/** A port that the system offers late has opened by then. */
const START_MS = 15_000;

export function listenToPort(): void {
  const group = window.DesktopBridge?.scanner;
  group?.onCode?.(takeCode);
  group?.onLost?.(({ port }) => {
    const host = scanner();
    if (host && isOpen(WINDOW)) return void showPortState(host);
    const advice =
      'Проверьте кабель. Если он теперь в другом разъёме: ДОП. ФУНКЦИИ → Сканер → «Найти сканер»';
    showToast(`Сканер отключился от ${port}. ${advice}`, 'warning', LOST_NOTICE_MS);
  });
}

/** A scanner that never opened its port is missed by nobody but the cashier, who only hears it beep. */
export async function reportDeadPort(): Promise<void> {
  await pause(START_MS);
  const host = scanner();
  const config = await host?.getConfig().catch(() => undefined);
  if (!host || config?.mode !== 'serial' || isOpen(WINDOW)) return;
  const status = await host.status().catch(() => undefined);
  if (!status || status.is_open || !status.last_error) return;
  const [why] = status.last_error.split(' Подробно: ');
  showToast(`Сканер не работает. ${why} ДОП. ФУНКЦИИ → Сканер`, 'warning', LOST_NOTICE_MS);
}

function takeCode(scan: Partial<ScannerCode> | undefined): void {
  if (!scan?.code) return;
  if (!isOpen(WINDOW)) {
    if (scan.product !== undefined) takeAhead(scan.code, scan.product);
    posDeliverScannedCode(scan.code, 'serial');
    return;
  }
  pushReport({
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
