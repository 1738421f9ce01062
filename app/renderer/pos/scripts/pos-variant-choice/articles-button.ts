import { findById, setShown } from '../../lib/dom.ts';
import { _vcArticlesCount } from './source.ts';

/** Only a shop that has articles sees the key, and it never costs a row: it takes a free place or is a card. */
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
