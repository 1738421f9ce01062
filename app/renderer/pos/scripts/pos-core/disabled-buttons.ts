import { showReason } from '../../lib/show-reason.ts';

/**
 * A finger never sees a hint that waits for the mouse to rest: a grey key says its title when it is touched. One
 * without a title is only busy, and shows that by itself.
 */
export function explainDisabledButtons(): void {
  // A disabled button gets no click, but it hears the pointer.
  document.addEventListener('pointerup', ({ target }) => {
    const button = target instanceof Element ? target.closest<HTMLButtonElement>('button:disabled') : null;
    // Like F12: goods may still be on their way into the receipt.
    if (button?.id === 'payBtn') window.openPaymentModal?.();
    else if (button?.title) showReason(button.title);
  });
}
