/** Fills the site's header with one request. Each part of the answer goes to a function of the page. */

import { invalidate } from './cache.ts';
import { fetchBootstrap, initHeader } from './fetch-bootstrap.ts';

export const TorvelBootstrap = {
  invalidate,
  /** Call it after you have changed something that the header shows. */
  refresh() {
    invalidate();
    return fetchBootstrap();
  },
};

if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', initHeader);
else initHeader();
