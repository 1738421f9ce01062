/** Takes the keys of a scan while the window is open, and makes a report of them. */
import { isCharacter } from '../../../lib/keys.ts';
import { isOpen } from '../../../lib/windows.ts';
import { keyRun } from '../../pos-keys/index.ts';
import { noteScanQuality } from '../notes.ts';
import { BURST_GAP_MS, oneDecimal, WINDOW } from '../state.ts';
import { pushReport, showTest } from './history.ts';

let burst: { run: ReturnType<typeof keyRun>; repeats: number; focus: boolean } | undefined;
let ending: ReturnType<typeof setTimeout> | undefined;

/** True when the key was taken. */
export function posScannerHwKeydown(event: KeyboardEvent): boolean {
  const isEnter = event.key === 'Enter' && !event.ctrlKey && !event.altKey && !event.metaKey;
  if (!isOpen(WINDOW) || !(isEnter || isCharacter(event))) return false;
  const run = keyRun(BURST_GAP_MS);
  if (burst && burst.run.first !== run.first) finishBurst(false);
  if (!isEnter) {
    burst = { repeats: 0, focus: document.hasFocus(), ...burst, run };
    clearTimeout(ending);
    ending = setTimeout(() => finishBurst(false), BURST_GAP_MS);
  }
  if (burst && event.repeat) burst.repeats += 1;
  if (isEnter) finishBurst(true);
  return true;
}

export function dropBurst(): void {
  clearTimeout(ending);
  burst = undefined;
}

function finishBurst(enter: boolean): void {
  if (!burst) return;
  const { run, repeats, focus } = burst;
  dropBurst();
  const perChar = run.text.length > 1 ? run.perKey : 0;
  noteScanQuality(perChar, run.longestPause, focus);
  pushReport({
    code: run.text,
    at: Date.now(),
    ms: Math.round(run.lastAt - run.startedAt),
    perChar: oneDecimal(perChar),
    maxGap: Math.round(run.longestPause),
    repeats,
    enter,
    focus,
  });
}

export function startScannerHwTest(): void {
  dropBurst();
  showTest('armed');
}
