/** Articles: models that come in sizes and colours. The chosen variant is an ordinary product. */
import { initArticlesButton } from './articles-button.ts';

export { articlesPage, closeArticlesModal, openArticlesModal, searchArticles } from './articles.ts';
export { initArticlesButton } from './articles-button.ts';
export { closeVariantChoice } from './variants.ts';

// After the page's own start, which shows or hides the keys whose places decide.
document.addEventListener('DOMContentLoaded', () => setTimeout(initArticlesButton));
