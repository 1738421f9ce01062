/** Collects the keys of a scan while the scanner window is open, and makes a report of them. */
import { isCharacterKey } from '../../../lib/keys.ts';
import { isWindowOpen } from '../../../lib/windows.ts';
import { keyRun } from '../../pos-keys/index.ts';
import { recordScanQuality } from '../count-scans.ts';
import { BURST_GAP_MS, roundToOneDecimal, SCANNER_WINDOW } from '../state.ts';
import { addReport, setTestState } from './history.ts';

/**
 * The scan being collected. `repeats` and `focus` are kept here, beside the latest result of
 * `keyRun`.
 */
let burst: { run: ReturnType<typeof keyRun>; repeats: number; focus: boolean } | undefined;
let burstTimer: ReturnType<typeof setTimeout> | undefined;

/** Returns true when it has handled the key. */
export function posScannerHwKeydown(event: KeyboardEvent): boolean {
  const isEnter = event.key === 'Enter' && !event.ctrlKey && !event.altKey && !event.metaKey;
  if (!isWindowOpen(SCANNER_WINDOW) || !(isEnter || isCharacterKey(event))) return false;
  const run = keyRun(BURST_GAP_MS);
  // Another first key means that a new run has begun. The old one is reported now, without Enter,
  // before it is overwritten.
  if (burst && burst.run.firstKey !== run.firstKey) reportBurst(false);
  if (!isEnter) {
    // The order of the spreads matters: an existing burst keeps its repeats and the focus seen at
    // its first key, while `run` is always replaced.
    burst = { repeats: 0, focus: document.hasFocus(), ...burst, run };
    clearTimeout(burstTimer);
    // Each character restarts the timer, so a scan without the Enter suffix is still reported
    // after the pause.
    burstTimer = setTimeout(() => reportBurst(false), BURST_GAP_MS);
  }
  if (burst && event.repeat) burst.repeats += 1;
  if (isEnter) reportBurst(true);
  return true;
}

export function dropBurst(): void {
  clearTimeout(burstTimer);
  burst = undefined;
}

function reportBurst(enter: boolean): void {
  if (!burst) return;
  const { run, repeats, focus } = burst;
  // Clears the timer too, otherwise the same scan could be reported twice.
  dropBurst();
  // One character has no interval to measure. With 0, neither speed verdict applies.
  const perChar = run.text.length > 1 ? run.perKey : 0;
  recordScanQuality(perChar, run.longestPause, focus);
  addReport({
    code: run.text,
    at: Date.now(),
    ms: Math.round(run.lastAt - run.startedAt),
    perChar: roundToOneDecimal(perChar),
    maxGap: Math.round(run.longestPause),
    repeats,
    enter,
    focus,
  });
}

/**
 * Drops an unfinished burst without a report, because its timer would otherwise report it and set
 * the armed test to "done".
 */
export function startScannerHwTest(): void {
  dropBurst();
  setTestState('armed');
}
