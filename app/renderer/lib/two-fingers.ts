const KEYS = '.number-key, .virtual-keyboard button';
/** A finger that slides off its key gets no click at all: the touches after it wait no longer than this. */
const CLICK_MS = 300;

interface Touch {
  id: number;
  key: HTMLElement | null;
  /** The browser makes no click of it. */
  overlaps: boolean;
}

/**
 * The browser makes no click of touches that overlap: two quick thumbs on a keypad would lose all their digits. Its click
 * of a touch that was alone comes late on a busy page, after the touches that followed. So these wait for it, and the
 * keys count in the order in which they were touched.
 */
export function feelBothFingers(): void {
  let touches: Touch[] = [];
  const press = () => {
    while (touches[0]?.overlaps) touches.shift()?.key?.click();
  };
  const pressOverlapping = (touch?: Touch) => {
    if (touch) touch.overlaps = true;
    press();
  };
  const forget = (gone: number) => {
    touches = touches.filter(({ id }) => id !== gone);
    press();
  };
  const listen = (
    type: 'pointerdown' | 'pointerup' | 'pointercancel' | 'click',
    hear: (event: PointerEvent) => void,
  ) => document.addEventListener(type, (event) => event.pointerType === 'touch' && hear(event), true);

  // Only a finger that comes down alone is a primary one.
  listen('pointerdown', ({ pointerId, isPrimary, target }) => {
    if (!isPrimary) pressOverlapping(touches.at(-1));
    const key = target instanceof Element ? target.closest<HTMLElement>(KEYS) : null;
    touches.push({ id: pointerId, key, overlaps: false });
  });
  listen('pointerup', ({ pointerId, isPrimary }) => {
    if (isPrimary) setTimeout(forget, CLICK_MS, pointerId);
    else pressOverlapping(touches.find(({ id }) => id === pointerId));
  });
  listen('pointercancel', ({ pointerId }) => forget(pointerId));
  listen('click', ({ pointerId }) => {
    const clicked = touches.findIndex(({ id }) => id === pointerId);
    for (const { key, overlaps } of touches.splice(0, clicked + 1)) if (overlaps) key?.click();
    // The clicked key itself hears of it only now.
    setTimeout(press);
  });
}
