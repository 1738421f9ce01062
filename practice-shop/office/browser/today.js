// Reloads the list again and again, so that a sale appears seconds after the till has made it.
import { fetchMarkup, insertMarkup } from './requests.js';

const REFRESH_INTERVAL_MS = 3000;

async function refreshSales() {
  const markup = document.hidden ? null : await fetchMarkup('/');
  if (markup !== null) {
    const scrolled = document.querySelector('.rows')?.scrollTop;
    insertMarkup(markup, document.getElementById('list'));
    document.querySelector('.rows')?.scrollTo({ top: scrolled });
  }
  setTimeout(refreshSales, REFRESH_INTERVAL_MS);
}

setTimeout(refreshSales, REFRESH_INTERVAL_MS);
