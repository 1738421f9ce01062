const KEYS = '.number-key, .virtual-keyboard button';

/** The browser makes no click of touches that overlap: two quick thumbs on a keypad would lose all their digits. */
export function feelBothFingers(): void {
  let waiting: HTMLElement | null = null;
  const press = () => {
    waiting?.click();
    waiting = null;
  };
  const listen = (type: 'pointerdown' | 'pointerup' | 'pointercancel', hear: (event: PointerEvent) => void) =>
    document.addEventListener(type, (event) => event.pointerType === 'touch' && hear(event), true);

  // Only a finger that comes down alone is a primary one. The keys count in the order in which they were touched.
  listen('pointerdown', ({ isPrimary, target }) => {
    if (!isPrimary) press();
    waiting = target instanceof Element ? target.closest<HTMLElement>(KEYS) : null;
  });
  listen('pointerup', ({ isPrimary }) => {
    if (!isPrimary) press();
  });
  listen('pointercancel', () => {
    waiting = null;
  });
}
