const KEY_SELECTOR = '.number-key, .virtual-keyboard button';
/**
 * Later touches wait at most this long for the click of an earlier touch. No click comes if the finger has
 * slid off the key.
 */
const CLICK_TIMEOUT_MS = 300;

interface Touch {
  id: number;
  key: HTMLElement | null;
  /** Another finger was down at the same time, so the browser sends no click for this touch. */
  overlaps: boolean;
}

/**
 * Clicks the keys of touches that overlap. The browser sends no click for them, so somebody who types quickly
 * with two thumbs would lose all digits. On a busy page the browser's click for a single touch comes late,
 * after the next touches. Then the next touches wait for this click, so that the keys count in the order in
 * which they were touched.
 */
export function feelBothFingers(): void {
  let touches: Touch[] = [];
  const clickReadyTouches = () => {
    while (touches[0]?.overlaps) touches.shift()?.key?.click();
  };
  const markOverlapping = (touch?: Touch) => {
    if (touch) touch.overlaps = true;
    clickReadyTouches();
  };
  const dropTouch = (gone: number) => {
    touches = touches.filter(({ id }) => id !== gone);
    clickReadyTouches();
  };
  const listenToTouches = (
    type: 'pointerdown' | 'pointerup' | 'pointercancel' | 'click',
    handle: (event: PointerEvent) => void,
  ) => document.addEventListener(type, (event) => event.pointerType === 'touch' && handle(event), true);

  // `isPrimary` is true if no other finger was down when this one touched the screen.
  listenToTouches('pointerdown', ({ pointerId, isPrimary, target }) => {
    if (!isPrimary) markOverlapping(touches.at(-1));
    const key = target instanceof Element ? target.closest<HTMLElement>(KEY_SELECTOR) : null;
    touches.push({ id: pointerId, key, overlaps: false });
  });
  listenToTouches('pointerup', ({ pointerId, isPrimary }) => {
    if (isPrimary) setTimeout(dropTouch, CLICK_TIMEOUT_MS, pointerId);
    else markOverlapping(touches.find(({ id }) => id === pointerId));
  });
  listenToTouches('pointercancel', ({ pointerId }) => dropTouch(pointerId));
  listenToTouches('click', ({ pointerId }) => {
    const clicked = touches.findIndex(({ id }) => id === pointerId);
    for (const { key, overlaps } of touches.splice(0, clicked + 1)) if (overlaps) key?.click();
    // The clicked key handles this click only after this listener. So click the next keys in a new task.
    setTimeout(clickReadyTouches);
  });
}
