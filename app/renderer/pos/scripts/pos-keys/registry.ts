/** Every window says here what it does with keys; nobody else keeps a list of them. */
import type { ScanWay, WindowRules } from '../../lib/window-rules.ts';
import { openWindows, showWindow } from '../../lib/windows.ts';

const windows = new Map<string, WindowRules>();

/** `defineWindow('xReportModal', { close: closeXReportModal, closesBeside: true })`; its markup may come later. */
export function defineWindow(id: string, rules: WindowRules): void {
  windows.set(id, rules);
}

export function definedWindows(): string[] {
  return [...windows.keys()];
}

/** A window that nobody has defined hides at Escape and lets scans pass. */
export function rulesOf(id: string | undefined): WindowRules {
  return windows.get(id ?? '') ?? {};
}

/** The highest window that has a word to say about it decides. */
export function wayOf(source: 'scan' | 'serial'): ScanWay {
  const ways = openWindows().map(({ id }) => rulesOf(id)[source]);
  return ways.findLast(Boolean) ?? 'goods';
}

export function dismiss(id: string): void {
  const rules = rulesOf(id);
  if (rules.stays?.()) return;
  rules.close?.();
  showWindow(id, false);
}
