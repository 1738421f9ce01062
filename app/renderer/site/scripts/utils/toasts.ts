/*
 * Shows short notices in the lower right corner and removes them after a time or when their cross
 * is pressed. There is no list of notices in memory: `showToast` finds those on show by their
 * class, and `findFreeBottom` reads from their styles which places are taken.
 */
import { makeElement } from '../../../lib/elements.ts';
import { makeCrossButton } from '../../lib/cross-button.ts';
import { iconMarkup } from '../../lib/icons.ts';

const MAX_TOASTS = 5;
const SLIDE_MS = 300;
const COLOURS = new Map([
  ['success', '#10b981'],
  ['error', '#ef4444'],
  ['warning', '#f59e0b'],
]);

const STYLES = `
@keyframes toastSlideIn { from { transform: translateX(100%); opacity: 0 } to { transform: none; opacity: 1 } }
@keyframes toastSlideOut { from { transform: none; opacity: 1 } to { transform: translateX(100%); opacity: 0 } }
.toast-notification .toast-icon, .toast-notification .toast-message, .toast-notification .toast-close { color: #fff }
.toast-notification .toast-icon, .toast-notification .toast-close { display: flex; flex: none }
.toast-notification .toast-message { min-width: 0; overflow-wrap: anywhere }
.toast-notification .toast-close { padding: 4px; border: 0; background: none; cursor: pointer }`;

/**
 * Place 0 is at 20px, place 1 at 80px and place 2 at 140px.
 */
const bottomOfPlace = (place: number) => `${20 + 60 * place}px`;

/**
 * Finds the place for a new notice: above the others, or the lowest free place if the place above is taken.
 * Notices never move, so the place above may still be taken after a lower notice has disappeared.
 */
function findFreeBottom(shown: HTMLElement[]): string {
  // `shown` may still contain the notice that `showToast` has just removed. Its place counts as
  // free.
  const takenBottoms = new Set(shown.filter((toast) => toast.isConnected).map((toast) => toast.style.bottom));
  // With three notices, the places are tried in the order 3, 0, 1, 2. There is one place more than
  // there are notices, so one is free and `find` can't fail.
  const possibleBottoms = [shown.length, ...shown.keys()].map(bottomOfPlace);
  return possibleBottoms.find((place) => !takenBottoms.has(place))!;
}

export function showToast(message: unknown, type = 'info', duration = 3000): HTMLElement {
  const shown = [...document.querySelectorAll<HTMLElement>('.toast-notification')];
  // Notices are appended to the body, so the first one found is the oldest.
  if (shown.length >= MAX_TOASTS) shown[0]!.remove();

  const colour = COLOURS.get(type);
  // An unknown type keeps its own class name, but gets the icon and the blue background of `info`.
  const toast: HTMLElement = makeElement(
    'div',
    { className: `toast-notification toast-${type}`, role: 'status' },
    makeElement('span', { className: 'toast-icon', innerHTML: iconMarkup(colour ? type : 'info', 20) }),
    makeElement('span', { className: 'toast-message' }, String(message ?? '')),
    makeCrossButton('toast-close', 'Закрыть', () => toast.remove()),
  );
  toast.style.cssText = `position: fixed; right: 20px; bottom: ${findFreeBottom(shown)}; z-index: 10000;
    display: flex; align-items: center; gap: 10px; box-sizing: border-box; max-width: 400px; padding: 10px 16px;
    border-radius: 8px; background: ${colour ?? '#3b82f6'}; color: #fff; font-size: 14px; font-weight: 500;
    line-height: 18px; box-shadow: 0 4px 12px rgb(0 0 0 / 15%); animation: toastSlideIn ${SLIDE_MS}ms ease`;

  // The id ensures that the styles are added only once.
  if (!document.getElementById('toast-styles'))
    document.head.append(makeElement('style', { id: 'toast-styles' }, STYLES));
  document.body.append(toast);
  setTimeout(() => {
    toast.style.animation = `toastSlideOut ${SLIDE_MS}ms ease forwards`;
    // With the default duration, the notice leaves the page after 3300 ms. If it was closed by
    // hand before, `remove` does nothing.
    setTimeout(() => toast.remove(), SLIDE_MS);
  }, duration);
  return toast;
}
