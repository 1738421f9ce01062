/** Keeps the rules for keys and scans that the windows have defined with `defineWindow`. */
import type { ScanTarget, WindowRules } from '../../lib/window-rules.ts';
import { listOpenWindows, setWindowOpen } from '../../lib/windows.ts';

const rulesByWindow = new Map<string, WindowRules>();

/**
 * `defineWindow('xReportModal', { close: closeXReportModal, closesOnOutsideTouch: true })`. The window's
 * markup may be added later.
 */
export function defineWindow(id: string, rules: WindowRules): void {
  rulesByWindow.set(id, rules);
}

export function definedWindowIds(): string[] {
  return [...rulesByWindow.keys()];
}

/** A window without rules is hidden by Escape, and scans go past it. */
export function windowRulesOf(id: string | undefined): WindowRules {
  return rulesByWindow.get(id ?? '') ?? {};
}

/** The field for typed digits in the upper window. */
export const upperNumberField = () => windowRulesOf(listOpenWindows().at(-1)?.id).number;

/**
 * Returns where a code goes that was typed (`scan`) or came through the serial port (`serial`). The highest
 * window with a rule for it decides. Without such a window, the code goes to the product search.
 */
export function scanTargetFor(source: 'scan' | 'serial'): ScanTarget {
  const targets = listOpenWindows().map(({ id }) => windowRulesOf(id)[source]);
  return targets.findLast(Boolean) ?? 'goods';
}

export function dismissWindow(id: string): void {
  const rules = windowRulesOf(id);
  if (rules.stays?.()) return;
  rules.close?.();
  setWindowOpen(id, false);
}
