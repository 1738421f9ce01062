import { findById, setShown } from '../../lib/dom.ts';
import { _vcArticlesCount } from './source.ts';

/**
 * Only a shop with articles gets this button. It never needs a new row of buttons: it takes a free place, or
 * it becomes a card in the window "ДОП. ФУНКЦИИ".
 */
export async function initArticlesButton(): Promise<void> {
  const articlesButton = findById('articlesBtn');
  if (!articlesButton || (await _vcArticlesCount()) === 0) return;
  const universalButton = findById<HTMLButtonElement>('universalProductBtn');
  if (findById('discountBtn')?.hidden !== false) articlesButton.hidden = false;
  else if (universalButton?.disabled) {
    universalButton.hidden = true;
    universalButton.before(articlesButton);
    articlesButton.hidden = false;
  } else setShown('articlesCard', true);
}
