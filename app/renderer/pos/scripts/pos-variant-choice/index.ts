/** Articles: models that come in sizes and colours. The chosen variant is an ordinary product. */
import { initArticlesButton } from './entry.ts';

export { articlesPage, closeArticlesModal, openArticlesModal, searchArticles } from './articles.ts';
export { initArticlesButton } from './entry.ts';
export { closeVariantChoice } from './variants.ts';

// After the page's own start, which shows or hides the keys whose places decide.
document.addEventListener('DOMContentLoaded', () => setTimeout(initArticlesButton));
