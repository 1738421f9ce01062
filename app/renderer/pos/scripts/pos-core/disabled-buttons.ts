import { showReason } from '../../lib/show-reason.ts';

/**
 * Shows the title of a disabled button as a notice when the button is touched, because titles appear only for
 * a mouse. A disabled button without a title is busy, and shows that by itself.
 */
export function explainDisabledButtons(): void {
  // A disabled button gets no `click`, but it gets `pointerup`.
  document.addEventListener('pointerup', ({ target }) => {
    const button = target instanceof Element ? target.closest<HTMLButtonElement>('button:disabled') : null;
    // The pay button is disabled while the receipt is empty, but a scan may still add goods.
    // `openPaymentModal` waits for it.
    if (button?.id === 'payBtn') window.openPaymentModal?.();
    else if (button?.title) showReason(button.title);
  });
}
