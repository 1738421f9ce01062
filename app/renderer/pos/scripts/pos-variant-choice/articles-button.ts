import { findById, setElementShown } from '../../lib/dom.ts';
import { _vcArticlesCount } from './source.ts';

/**
 * Only a shop with articles gets this button. It never needs a new row of buttons: it takes a free place, or
 * it becomes a card in the window "ДОП. ФУНКЦИИ".
 */
export async function initArticlesButton(): Promise<void> {
  // On the server's own page, the button and the card may have any id. But they call the same function.
  const entries = [...document.querySelectorAll<HTMLElement>('[onclick*="openArticlesModal"]')];
  const card = entries.find((entry) => entry.closest('#extraFunctionsModal'));
  const articlesButton = entries.find((entry) => entry !== card);
  if (!articlesButton || (await _vcArticlesCount()) === 0) return;
  const universalButton = findById<HTMLButtonElement>('universalProductBtn');
  const discountButton = findById('discountBtn');
  if (!discountButton || getComputedStyle(discountButton).display === 'none')
    setElementShown(articlesButton, true);
  else if (universalButton?.disabled) {
    universalButton.hidden = true;
    universalButton.before(articlesButton);
    setElementShown(articlesButton, true);
  } else setElementShown(card ?? articlesButton, true);
}
