import { byId } from './elements.ts';
import { feelBothFingers } from './two-fingers.ts';

export interface NumberKeyHandlers {
  digit(digit: string): void;
  back(): void;
  clear(): void;
}

/** Connects the number keys of `number-keys.html` with the page. */
export function listenToNumberKeys(handlers: NumberKeyHandlers): void {
  feelBothFingers();
  for (const button of byId('numberKeys').querySelectorAll('button')) {
    button.addEventListener('click', () => {
      // Otherwise the touched key keeps the focus, and Enter or the space bar would press it again.
      button.blur();
      const key = button.dataset.key ?? '';
      if (key === 'back') handlers.back();
      else if (key === 'clear') handlers.clear();
      else handlers.digit(key);
    });
  }
}
