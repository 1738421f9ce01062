import { find, setShown } from '../../lib/dom.ts';
import { _vcArticlesCount } from './source.ts';

/** Only a shop that has articles sees the key, and it never costs a row: it takes a free place or is a card. */
export async function initArticlesButton(): Promise<void> {
  const key = find('articlesBtn');
  if (!key || (await _vcArticlesCount()) === 0) return;
  const universal = find<HTMLButtonElement>('universalProductBtn');
  if (find('discountBtn')?.hidden !== false) key.hidden = false;
  else if (universal?.disabled) {
    universal.hidden = true;
    universal.before(key);
    key.hidden = false;
  } else setShown('articlesCard', true);
}
