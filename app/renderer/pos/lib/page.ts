import { make } from '../../lib/page.ts';
import type { CurrentUser, StoreSettings } from '../globals.ts';

/** The program's own window, not an ordinary browser. Only there may a script move the focus. */
export function isDesktop(): boolean {
  return Boolean(window.DesktopBridge);
}

/** An element by its id; null on a page that lacks it. */
export function find<Type extends HTMLElement = HTMLElement>(id: string): Type | null {
  return document.getElementById(id) as Type | null;
}

export function setText(id: string, text: string | number): void {
  const element = find(id);
  if (element) element.textContent = String(text);
}

export function setShown(id: string, shown: boolean): void {
  const element = find(id);
  if (element) element.hidden = !shown;
}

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

/** Takes the focus off whatever holds it, so that a scan reaches the page and not a button. */
export function dropFocus(): void {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
}

/** `5 000 ₸` as nodes: the sign is drawn smaller and paler than the amount. */
export function withTenge(amount: string, gap = ' '): (string | HTMLElement)[] {
  return [`${amount}${gap}`, make('span', { className: 'tenge' }, '₸')];
}

/** The shop's rules. A page without them, or one that has not read them yet, has every rule off. */
export function shopRules(): StoreSettings {
  return (typeof storeSettings === 'undefined' ? undefined : storeSettings) ?? {};
}

/** The signed-in cashier. */
export function cashier(): CurrentUser | undefined {
  return typeof currentUser === 'undefined' ? undefined : currentUser;
}

const textTypes = ['text', 'search', 'number', 'tel', 'url', 'password', 'email'];

/** Whether typed characters go into this element by themselves. */
export function takesText(element: Element | null): boolean {
  const typed =
    element instanceof HTMLTextAreaElement ||
    (element instanceof HTMLInputElement && textTypes.includes(element.type));
  return typed && !element.readOnly && isVisible(element);
}

/** In the layout: neither it nor an ancestor is hidden. */
export function isVisible(element: Element | null): element is Element {
  return element !== null && element.getClientRects().length > 0;
}

/** A key that types one character, not a shortcut. */
export function isCharacter(event: KeyboardEvent): boolean {
  return event.key.length === 1 && !event.ctrlKey && !event.altKey && !event.metaKey;
}

/** Where only numbers are typed: the Kazakh layout has letters and signs on the row of the digits. */
export function numberKey({ key, code, shiftKey }: KeyboardEvent): string {
  const digit = /^Digit(\d)$/.exec(code)?.[1];
  return digit && !shiftKey ? digit : key;
}

/** Keeps a key from the focused element and from everybody who listens later. */
export function take(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}
