/** The receipt has no scroll bar: it is scrolled by touch and by the two arrow buttons over it. */
import { findById, setShown } from '../../lib/dom.ts';

const STEP_PX = 80;
const REPEAT_MS = 150;
const GLIDE_MS = 250;

let scrolledAt = Number.NEGATIVE_INFINITY;
let repeatTimer: ReturnType<typeof setInterval> | undefined;

/**
 * Scrolls smoothly. If lines are added quickly, it jumps instead: otherwise the list would lag behind, and
 * the newest line would never be visible.
 */
export function scrollCartToSelected(): void {
  const now = performance.now();
  const behavior = now - scrolledAt < GLIDE_MS ? 'instant' : 'smooth';
  scrolledAt = now;
  findById('cartItems')?.children[selectedIndex]?.scrollIntoView({ behavior, block: 'nearest' });
}

/** `direction` is -1 for up and 1 for down. */
export function scrollCart(direction: number): void {
  findById('cartItems')?.scrollBy({ top: STEP_PX * direction, behavior: 'smooth' });
}

/** Scrolls until `stopScrollCart` is called. */
export function startScrollCart(direction: number): void {
  stopScrollCart();
  scrollCart(direction);
  repeatTimer = setInterval(() => scrollCart(direction), REPEAT_MS);
}

export function stopScrollCart(): void {
  clearInterval(repeatTimer);
}

export function updateScrollButtons(): void {
  const list = findById('cartItems');
  if (!list) return;
  const isScrollable = list.scrollHeight > list.clientHeight;
  // A hidden button gets no event when the finger leaves it, so the scrolling must stop here.
  if (!isScrollable) stopScrollCart();
  setShown('cartScrollUp', isScrollable);
  setShown('cartScrollDown', isScrollable);
}

export function setUpScrolling(): void {
  findById('cartItems')?.addEventListener('scroll', updateScrollButtons, { passive: true });
  window.addEventListener('resize', updateScrollButtons);
  setUpScrollButton('cartScrollUp', -1);
  setUpScrollButton('cartScrollDown', 1);
}

function setUpScrollButton(id: string, direction: number): void {
  const button = findById(id);
  if (!button) return;
  button.addEventListener('touchstart', (event) => {
    event.preventDefault();
    startScrollCart(direction);
  });
  button.addEventListener('mousedown', () => startScrollCart(direction));
  for (const end of ['touchend', 'touchcancel', 'mouseup', 'mouseleave']) {
    button.addEventListener(end, stopScrollCart);
  }
}
