/** Handles touches outside a window, and the second touch of a double touch. */
import { isVisible } from '../../lib/dom.ts';
import { consumeEvent, HAND_KEY_MS } from '../../lib/keys.ts';
import { endTypedNumber } from '../../lib/number-origin.ts';
import { listOpenWindows } from '../../lib/windows.ts';
import { endKeyRun } from './key-run.ts';
import { dismissWindow, upperNumberField, windowRulesOf } from './window-registry.ts';

/**
 * A touch that comes sooner and nearer than this is the second half of a double touch, and the till ignores it.
 * The system's own count of touches is not used: it joins touches that are half a second apart, so the till
 * would ignore a quick cashier who knows where the next button will be. The distance is needed because a
 * finger never hits exactly the same spot twice.
 */
const SECOND_TOUCH_MS = 350;
const SECOND_TOUCH_PX = 24;

interface Press {
  x: number;
  y: number;
  at: number;
  /** The windows and lists under the finger. */
  layers: Element[];
}

let firstPress: Press | undefined;
/** Milliseconds since the touch before. Infinity if that touch was on another spot. */
let sincePressMs = Number.POSITIVE_INFINITY;
/**
 * True if the first touch has closed what was under the finger, or has opened a window there. Then the second
 * touch was not meant for what is there now.
 */
let isStrayClick = false;

export function watchTouches(): void {
  document.addEventListener('mousedown', handlePress, { capture: true });
  document.addEventListener('mouseup', handleRelease, { capture: true });
  document.addEventListener('click', handleClick, { capture: true });
}

/** Two touches with a key between them are not a double touch. */
export function forgetTouch(): void {
  firstPress = undefined;
}

/**
 * True for the second half of a double touch. A button needs this if the first touch can put it under the
 * finger within the same window.
 */
export function isSecondTouch(click?: MouseEvent, withinMs = SECOND_TOUCH_MS): boolean {
  // If a key or a script causes the click, there was no touch before it.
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
  // Each touch on a tile of the order form draws the tile's minus button anew, so the same button may be
  // another element.
  const isSameButton = (layer: Element) =>
    now.some((own) => own.closest('button') && own.className === layer.className);
  return now.some(isNew) || !before.every((layer) => isVisible(layer) || isSameButton(layer));
}

function pauseAtSameSpot(earlier: Press, press: MouseEvent): number {
  const isNear = Math.hypot(press.x - earlier.x, press.y - earlier.y) <= SECOND_TOUCH_PX;
  return isNear ? press.timeStamp - earlier.at : Number.POSITIVE_INFINITY;
}

/**
 * Everything under the finger that lies above the page: windows, lists, the on-screen keyboard, the minus
 * button of a tile.
 */
function layersUnder(target: EventTarget | null): Element[] {
  if (!(target instanceof Element)) return [];
  const isFloating = ['fixed', 'absolute'].includes(getComputedStyle(target).position);
  return [...(isFloating ? [target] : []), ...layersUnder(target.parentElement)];
}

/**
 * A touch on a tab of the header closes the open windows. While a window contains unfinished work, the tabs
 * can't be touched.
 */
function isOnHeaderTab({ target }: MouseEvent): boolean {
  return target instanceof Element && target.closest('.pos-tab') !== null;
}

/**
 * Takes the focus from the touched button. Otherwise the next Enter, even a scanner's, would press it again.
 */
function handleRelease(): void {
  if (document.activeElement instanceof HTMLButtonElement) document.activeElement.blur();
}

function handleClick(click: MouseEvent): void {
  const isRepeated = isSecondTouch(click);
  const id = click.target instanceof Element ? click.target.id : '';
  // The cashier touches a typed number in order to type another one, or to touch a banknote instead.
  if (upperNumberField()?.field === id) endTypedNumber(id);
  if (isRepeated && isStrayClick) consumeEvent(click);
  else if (isOnHeaderTab(click)) for (const open of listOpenWindows()) dismissWindow(open.id);
  // A double touch on the button that opens a window must not close the window again.
  else if (!isRepeated && windowRulesOf(id).closesOnOutsideTouch) dismissWindow(id);
}
