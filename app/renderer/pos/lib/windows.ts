import { findById } from './dom.ts';

/** The open windows, the upper one last. The on-screen keyboard is none. */
export function listOpenWindows(): Element[] {
  const isAlwaysOnTop = (open: Element) => Number(open.classList.contains('modal-top'));
  return [...document.querySelectorAll('.modal-overlay.show')].sort(
    (a, b) => isAlwaysOnTop(a) - isAlwaysOnTop(b),
  );
}

export function isWindowOpen(id: string): boolean {
  return findById(id)?.classList.contains('show') ?? false;
}

/** Opens or closes a window; nothing on a page that lacks it. */
export function showWindow(id: string, open = true): void {
  const element = findById(id);
  if (!element || isWindowOpen(id) === open) return;
  element.classList.toggle('show', open);
  // What was typed before was meant for another place: a PIN must not count towards the price behind it.
  window.endKeyRun?.();
  // It would lie over the window's keys, and type into the search.
  if (open) window.hideSearchKeyboard?.();
}
