import { find } from './dom.ts';

/** The open windows, in page order. The on-screen keyboard is none. */
export function openWindows(): Element[] {
  return [...document.querySelectorAll('.modal-overlay.show')];
}

export function isOpen(id: string): boolean {
  return find(id)?.classList.contains('show') ?? false;
}

/** Opens or closes a window; nothing on a page that lacks it. */
export function showWindow(id: string, open = true): void {
  find(id)?.classList.toggle('show', open);
}
