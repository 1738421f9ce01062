/** Fills the site's header with one request: hands each piece of the answer to the page's function for it. */

import { invalidate } from './cache.ts';
import { fetchBootstrap, initHeader } from './fetch-bootstrap.ts';

export const TorvelBootstrap = {
  invalidate,
  /** For a page that has changed something which the header shows. */
  refresh() {
    invalidate();
    return fetchBootstrap();
  },
};

if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', initHeader);
else initHeader();
