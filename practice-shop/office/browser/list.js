// A page with a list. Its address contains the search, the filters and the page number, so a reload or a link
// shows the same rows.
import { fetchMarkup, insertMarkup, NO_ANSWER_TEXT } from './requests.js';

const list = document.getElementById('list');
const searchField = document.querySelector('.search-input');
const filters = [...document.querySelectorAll('select[data-filter]')];
let lastLoad = 0;

async function loadList(address, target) {
  const loadNumber = ++lastLoad;
  history.replaceState(null, '', address);
  showLoader(target);
  const markup = await fetchMarkup(address);
  if (loadNumber !== lastLoad) return;
  if (markup === null) {
    // Don't keep the old rows: they would look like the result of the new search.
    target.innerHTML = `<p class="nothing">${NO_ANSWER_TEXT}<button class="btn" type="button" data-page="">Повторить</button></p>`;
  } else insertMarkup(markup, target);
  window.onSelectionChange?.();
}

/** Changes these parameters in the address and loads the list. Empty parameters are removed. */
export function showList(changes = {}) {
  const address = new URL(location.href);
  for (const [name, value] of Object.entries(changes)) {
    if (value) address.searchParams.set(name, value);
    else address.searchParams.delete(name);
  }
  return loadList(address.pathname + address.search, list);
}

export function showWholeList() {
  searchField.value = '';
  searchField.nextElementSibling.classList.add('hidden');
  for (const filter of filters) filter.value = '';
  showFilterChips();
  return loadList(location.pathname, list);
}

function showFilterChips() {
  for (const { dataset, value, selectedOptions } of filters) {
    document.querySelector(`.filter-chip[data-filter="${dataset.filter}"]`)?.remove();
    if (value) addFilterChip('filter-chips', selectedOptions[0].text, dataset.filter);
  }
}

Object.assign(window, {
  partialLoader: { load: loadList },
  onFilterRemove(name) {
    filters.find(({ dataset }) => dataset.filter === name).value = '';
    showList({ [name]: '', page: '' });
  },
});

const searchOptions = {
  targetId: 'list',
  minLength: 1,
  // Read only when the search request is sent, because a filter may have changed since the last key.
  get url() {
    return location.href;
  },
};
searchField.addEventListener('input', () => handleSearchInput(searchField, searchOptions));
searchField.nextElementSibling.addEventListener('click', () => clearSearch(searchField, searchOptions));

for (const filter of filters) {
  filter.addEventListener('change', () => {
    showFilterChips();
    showList({ [filter.dataset.filter]: filter.value, page: '' });
  });
}
list.addEventListener('click', ({ target }) => {
  const pageButton = target.closest('[data-page]');
  if (pageButton) showList(pageButton.dataset.page ? { page: pageButton.dataset.page } : {});
});
showFilterChips();
