import { findById } from './dom.ts';

/** The open windows, with the top window last. The on-screen keyboard is not a window. */
export function listOpenWindows(): Element[] {
  const isAlwaysOnTop = (open: Element) => Number(open.classList.contains('modal-top'));
  return [...document.querySelectorAll('.modal-overlay.show')].sort(
    (a, b) => isAlwaysOnTop(a) - isAlwaysOnTop(b),
  );
}

export function isWindowOpen(id: string): boolean {
  return findById(id)?.classList.contains('show') ?? false;
}

/** Opens or closes a window. Does nothing on a page that lacks it. */
export function setWindowOpen(id: string, open = true): void {
  const element = findById(id);
  if (!element || isWindowOpen(id) === open) return;
  element.classList.toggle('show', open);
  // Keys that were typed before belong to another window. A PIN must not count as part of a price.
  window.endKeyRun?.();
  // The on-screen keyboard of the product search would cover the window, and type into the search.
  if (open) window.hideSearchKeyboard?.();
}
