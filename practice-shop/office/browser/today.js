// A sale shows here moments after the till has made it.
import { fetchPart, putPart } from './server.js';

const PAUSE_MS = 3000;

async function follow() {
  const markup = document.hidden ? null : await fetchPart('/');
  if (markup !== null) {
    const scrolled = document.querySelector('.rows')?.scrollTop;
    putPart(markup, document.getElementById('list'));
    document.querySelector('.rows')?.scrollTo({ top: scrolled });
  }
  setTimeout(follow, PAUSE_MS);
}

setTimeout(follow, PAUSE_MS);
