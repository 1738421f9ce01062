import { byId } from './elements.ts';
import { feelBothFingers } from './two-fingers.ts';

export interface NumberKeys {
  digit(digit: string): void;
  back(): void;
  clear(): void;
}

/** Connects the keypad of `number-keys.html`. */
export function listenToNumberKeys(keys: NumberKeys): void {
  feelBothFingers();
  for (const button of byId('numberKeys').querySelectorAll('button')) {
    button.addEventListener('click', () => {
      // Otherwise Enter or the space bar would press the touched key once more.
      button.blur();
      const key = button.dataset.key ?? '';
      if (key === 'back') keys.back();
      else if (key === 'clear') keys.clear();
      else keys.digit(key);
    });
  }
}
