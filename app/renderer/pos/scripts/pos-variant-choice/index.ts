/** Articles: goods that come in several sizes or colours. The chosen variant is an ordinary product. */
import { initArticlesButton } from './articles-button.ts';

export { articlesPage, closeArticlesModal, openArticlesModal, searchArticles } from './articles.ts';
export { initArticlesButton } from './articles-button.ts';
export { closeVariantChoice } from './variants.ts';

// Wait for the page's own start. It shows or hides the buttons that decide where this one goes.
document.addEventListener('DOMContentLoaded', () => setTimeout(initArticlesButton));
