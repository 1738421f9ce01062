/*
 * Subscribes to the host's queue problems and to changes of the chosen printer, and schedules the
 * printer report unless the till is offline. The flag makes a second call harmless, since it would
 * otherwise add a second set of listeners and show every problem twice.
 */
import { isOpen } from '../../../lib/windows.ts';
import { showToast } from '../../pos-core/index.ts';
import { NO_PAPER_SHOWN_MS } from '../roads.ts';
import { control, WINDOW } from '../window/controls.ts';
import { health, printerHealthRefresh, printerHelperAvailable } from './line.ts';
import { printQueueProblemText } from './problem.ts';
import { printerCensusReport } from './report.ts';

/** Asking every USB printer for its name is slow, and must not slow the start. */
const REPORT_AFTER_MS = 10_000;

let _printerHealthBound = false;

export function printerHealthInit(): void {
  if (_printerHealthBound || !printerHelperAvailable()) return;
  _printerHealthBound = true;
  // The callback may get no problem at all. An empty object then still gives a readable text.
  window.DesktopBridge?.printer?.onQueueProblem?.((problem) => {
    showToast(printQueueProblemText(problem ?? {}), 'error', NO_PAPER_SHOWN_MS);
    if (isOpen(WINDOW)) printerHealthRefresh(true);
  });
  control('printerSelect').addEventListener('change', () => {
    if (health.census) printerHealthRefresh();
  });
  if (!window.isOfflineMode) setTimeout(printerCensusReport, REPORT_AFTER_MS);
}
