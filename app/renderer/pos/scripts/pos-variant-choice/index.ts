/** Articles: goods that come in several sizes or colours. The chosen variant is an ordinary product. */
import { initArticlesButton } from './articles-button.ts';

export { articlesPage, closeArticlesModal, openArticlesModal, searchArticles } from './articles.ts';
export { initArticlesButton } from './articles-button.ts';
export { closeVariantChoice } from './variants.ts';

// Wait until the page has shown or hidden its other buttons: they decide where the articles button goes.
document.addEventListener('DOMContentLoaded', () => setTimeout(initArticlesButton));
