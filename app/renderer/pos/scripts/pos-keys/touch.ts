/** The touch beside a window, and the second click of a double click. */
import { isVisible } from '../../lib/dom.ts';
import { HAND_MS, take } from '../../lib/keys.ts';
import { openWindows } from '../../lib/windows.ts';
import { dismiss, rulesOf } from './registry.ts';
import { endKeyRun } from './run.ts';

/**
 * Not the system's own count: that joins three touches, half a second apart, so a quick cashier who knows
 * where the next key will be would press it in vain. And a finger does not hit the same spot twice.
 */
const SECOND_TOUCH_MS = 350;
const SECOND_TOUCH_PX = 24;

interface Press {
  x: number;
  y: number;
  at: number;
  /** The windows and lists that it fell on. */
  layers: Element[];
}

let first: Press | undefined;
/** Since the touch before on the same spot. */
let afterMs = Number.POSITIVE_INFINITY;
/** The first click closed what it fell on, or opened the window that is here now: this one was not meant for it. */
let isStray = false;

export function watchTouches(): void {
  document.addEventListener('mousedown', pressed, { capture: true });
  document.addEventListener('mouseup', released, { capture: true });
  document.addEventListener('click', clicked, { capture: true });
}

/** Two clicks with a key between them are no double click. */
export function forgetTouch(): void {
  first = undefined;
}

/** For a key that the first click of a double click has put under the finger within the same window. */
export function isSecondTouch(click?: MouseEvent, withinMs = SECOND_TOUCH_MS): boolean {
  // When a key or a script clicks, no press went before.
  return afterMs < withinMs && (click?.detail ?? 0) > 0;
}

function pressed(press: MouseEvent): void {
  endKeyRun(HAND_MS);
  afterMs = first ? pauseBetween(first, press) : Number.POSITIVE_INFINITY;
  const layers = isOnTab(press) ? openWindows() : layersUnder(press.target);
  isStray = first !== undefined && afterMs < SECOND_TOUCH_MS && hasChanged(first.layers, layers);
  if (isStray) take(press);
  else first = { x: press.x, y: press.y, at: press.timeStamp, layers };
}

function hasChanged(before: Element[], now: Element[]): boolean {
  const isNew = (layer: Element) => layer.matches('.modal-overlay') && !before.includes(layer);
  // Each touch on a tile draws its minus anew.
  const isSameKey = (layer: Element) =>
    now.some((own) => own.closest('button') && own.className === layer.className);
  return now.some(isNew) || !before.every((layer) => isVisible(layer) || isSameKey(layer));
}

function pauseBetween(earlier: Press, press: MouseEvent): number {
  const isNear = Math.hypot(press.x - earlier.x, press.y - earlier.y) <= SECOND_TOUCH_PX;
  return isNear ? press.timeStamp - earlier.at : Number.POSITIVE_INFINITY;
}

/** Whatever floats over the page: windows, lists, the on-screen keyboard, a tile's minus. */
function layersUnder(target: EventTarget | null): Element[] {
  if (!(target instanceof Element)) return [];
  const floats = ['fixed', 'absolute'].includes(getComputedStyle(target).position);
  return [...(floats ? [target] : []), ...layersUnder(target.parentElement)];
}

/** The header's tabs can be touched only while the open sheet holds no work: such a touch is meant for the sheet, too. */
function isOnTab({ target }: MouseEvent): boolean {
  return target instanceof Element && target.closest('.pos-tab') !== null;
}

/** With the focus on the key, the next Enter, a scanner's too, would press it again. */
function released(): void {
  if (document.activeElement instanceof HTMLButtonElement) document.activeElement.blur();
}

function clicked(click: MouseEvent): void {
  const repeats = isSecondTouch(click);
  const id = click.target instanceof Element ? click.target.id : '';
  if (repeats && isStray) take(click);
  else if (isOnTab(click)) for (const open of openWindows()) dismiss(open.id);
  // A double click on the key that opens a window must not close it again.
  else if (!repeats && rulesOf(id).closesBeside) dismiss(id);
}
