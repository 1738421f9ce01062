const KEY_SELECTOR = '.number-key, .virtual-keyboard button';
/** A finger that slides off its key gets no click at all: the touches after it wait no longer than this. */
const CLICK_TIMEOUT_MS = 300;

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
export function clickOverlappingTouches(): void {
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

  // Only a finger that comes down alone is a primary one.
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
    // The clicked key itself hears of it only now.
    setTimeout(clickReadyTouches);
  });
}
