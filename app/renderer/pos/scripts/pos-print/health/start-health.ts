/*
 * Connects the printer's health line to its events, once per page and only if the host can
 * describe its printers. A queue problem is always shown as a notice, but the host is asked for a
 * new state only while the settings window is open. Choosing another printer judges the stored
 * census again without a new request.
 */
import { isWindowOpen } from '../../../lib/windows.ts';
import { showToast } from '../../pos-core/index.ts';
import { PRINT_ERROR_SHOWN_MS } from '../print-document.ts';
import { findControl, WINDOW_ID } from '../window/controls.ts';
import { printerCensusReport } from './census-report.ts';
import { printerHealth, printerHealthRefresh, printerHelperAvailable } from './printer-health.ts';
import { printQueueProblemText } from './queue-problem.ts';

/**
 * The report waits, because it asks every USB printer for its name. That is slow, and would delay the start.
 */
const REPORT_AFTER_MS = 10_000;

let _printerHealthBound = false;

export function printerHealthInit(): void {
  if (_printerHealthBound || !printerHelperAvailable()) return;
  _printerHealthBound = true;
  window.DesktopBridge?.printer?.onQueueProblem?.((problem) => {
    showToast(printQueueProblemText(problem ?? {}), 'error', PRINT_ERROR_SHOWN_MS);
    if (isWindowOpen(WINDOW_ID)) printerHealthRefresh(true);
  });
  findControl('printerSelect').addEventListener('change', () => {
    // Without a census there is nothing to judge yet, and a refresh would start a request to the
    // host.
    if (printerHealth.census) printerHealthRefresh();
  });
  if (!window.isOfflineMode) setTimeout(printerCensusReport, REPORT_AFTER_MS);
}
