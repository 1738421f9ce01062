// A list page. Search, filters and page stand in its address, so a reload or a link shows the same rows.
import { fetchPart, NO_ANSWER, putPart } from './server.js';

const list = document.getElementById('list');
const search = document.querySelector('.search-input');
const filters = [...document.querySelectorAll('select[data-filter]')];
let loads = 0;

async function load(address, target) {
  const mine = ++loads;
  history.replaceState(null, '', address);
  showLoader(target);
  const markup = await fetchPart(address);
  if (mine !== loads) return;
  if (markup === null) {
    // The old rows would pass for the answer to the new question.
    target.innerHTML = `<p class="nothing">${NO_ANSWER}<button class="btn" type="button" data-page="">Повторить</button></p>`;
  } else putPart(markup, target);
  window.onSelectionChange?.();
}

/** Shows the list with these parameters changed; an empty one leaves the address. */
export function showList(changes = {}) {
  const address = new URL(location.href);
  for (const [name, value] of Object.entries(changes)) {
    if (value) address.searchParams.set(name, value);
    else address.searchParams.delete(name);
  }
  return load(address.pathname + address.search, list);
}

export function showWholeList() {
  search.value = '';
  search.nextElementSibling.classList.add('hidden');
  for (const filter of filters) filter.value = '';
  drawChips();
  return load(location.pathname, list);
}

function drawChips() {
  for (const { dataset, value, selectedOptions } of filters) {
    document.querySelector(`.filter-chip[data-filter="${dataset.filter}"]`)?.remove();
    if (value) addFilterChip('filter-chips', selectedOptions[0].text, dataset.filter);
  }
}

Object.assign(window, {
  partialLoader: { load },
  onFilterRemove(name) {
    filters.find(({ dataset }) => dataset.filter === name).value = '';
    showList({ [name]: '', page: '' });
  },
});

const searching = {
  targetId: 'list',
  minLength: 1,
  // Read when the search leaves: a filter may have changed since the last key.
  get url() {
    return location.href;
  },
};
search.addEventListener('input', () => handleSearchInput(search, searching));
search.nextElementSibling.addEventListener('click', () => clearSearch(search, searching));

for (const filter of filters) {
  filter.addEventListener('change', () => {
    drawChips();
    showList({ [filter.dataset.filter]: filter.value, page: '' });
  });
}
list.addEventListener('click', ({ target }) => {
  const key = target.closest('[data-page]');
  if (key) showList(key.dataset.page ? { page: key.dataset.page } : {});
});
drawChips();
