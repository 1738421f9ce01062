/** The touch beside a window, and the second click of a double click. */
import { isVisible } from '../../lib/dom.ts';
import { consumeEvent, HAND_KEY_MS } from '../../lib/keys.ts';
import { listOpenWindows } from '../../lib/windows.ts';
import { endKeyRun } from './key-run.ts';
import { dismissWindow, windowRulesOf } from './window-registry.ts';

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

let firstPress: Press | undefined;
/** Since the touch before on the same spot. */
let sincePressMs = Number.POSITIVE_INFINITY;
/** The first click closed what it fell on, or opened the window that is here now: this one was not meant for it. */
let isStrayClick = false;

export function watchTouches(): void {
  document.addEventListener('mousedown', handlePress, { capture: true });
  document.addEventListener('mouseup', handleRelease, { capture: true });
  document.addEventListener('click', handleClick, { capture: true });
}

/** Two clicks with a key between them are no double click. */
export function forgetTouch(): void {
  firstPress = undefined;
}

/** For a key that the first click of a double click has put under the finger within the same window. */
export function isSecondTouch(click?: MouseEvent, withinMs = SECOND_TOUCH_MS): boolean {
  // When a key or a script clicks, no press went before.
  return sincePressMs < withinMs && (click?.detail ?? 0) > 0;
}

function handlePress(press: MouseEvent): void {
  endKeyRun(HAND_KEY_MS);
  sincePressMs = firstPress ? pauseAtSameSpot(firstPress, press) : Number.POSITIVE_INFINITY;
  const layers = isOnHeaderTab(press) ? listOpenWindows() : layersUnder(press.target);
  isStrayClick =
    firstPress !== undefined &&
    sincePressMs < SECOND_TOUCH_MS &&
    haveLayersChanged(firstPress.layers, layers);
  if (isStrayClick) consumeEvent(press);
  else firstPress = { x: press.x, y: press.y, at: press.timeStamp, layers };
}

function haveLayersChanged(before: Element[], now: Element[]): boolean {
  const isNew = (layer: Element) => layer.matches('.modal-overlay') && !before.includes(layer);
  // Each touch on a tile draws its minus anew.
  const isSameKey = (layer: Element) =>
    now.some((own) => own.closest('button') && own.className === layer.className);
  return now.some(isNew) || !before.every((layer) => isVisible(layer) || isSameKey(layer));
}

function pauseAtSameSpot(earlier: Press, press: MouseEvent): number {
  const isNear = Math.hypot(press.x - earlier.x, press.y - earlier.y) <= SECOND_TOUCH_PX;
  return isNear ? press.timeStamp - earlier.at : Number.POSITIVE_INFINITY;
}

/** Whatever floats over the page: windows, lists, the on-screen keyboard, a tile's minus. */
function layersUnder(target: EventTarget | null): Element[] {
  if (!(target instanceof Element)) return [];
  const isFloating = ['fixed', 'absolute'].includes(getComputedStyle(target).position);
  return [...(isFloating ? [target] : []), ...layersUnder(target.parentElement)];
}

/** The header's tabs can be touched only while the open sheet holds no work: such a touch is meant for the sheet, too. */
function isOnHeaderTab({ target }: MouseEvent): boolean {
  return target instanceof Element && target.closest('.pos-tab') !== null;
}

/** With the focus on the key, the next Enter, a scanner's too, would press it again. */
function handleRelease(): void {
  if (document.activeElement instanceof HTMLButtonElement) document.activeElement.blur();
}

function handleClick(click: MouseEvent): void {
  const isRepeated = isSecondTouch(click);
  const id = click.target instanceof Element ? click.target.id : '';
  if (isRepeated && isStrayClick) consumeEvent(click);
  else if (isOnHeaderTab(click)) for (const open of listOpenWindows()) dismissWindow(open.id);
  // A double click on the key that opens a window must not close it again.
  else if (!isRepeated && windowRulesOf(id).closesOnOutsideTouch) dismissWindow(id);
}
