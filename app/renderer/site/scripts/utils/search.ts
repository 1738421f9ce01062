/*
 * Reloads a list while the user types in its search field. `handleSearchInput` restarts a timer at
 * each input, and when typing pauses, `loadSearchResults` builds the address and passes it to the
 * partial loader. `clearSearch` takes the same path with an empty field, which loads the list
 * without a search text. Without a target or a loader, nothing is loaded.
 */
import { hasPartialLoader, loadPartial, partialAddressOf } from './partial-loader.ts';

interface SearchOptions {
  /** The element that shows the list. */
  targetId?: string;
  /**
   * Comes before the addresses in the field's own attributes.
   */
  url?: string;
  delay?: number;
  minLength?: number;
}

/** All search fields of the page share this timer. */
let searchTimeout: number | undefined;

export function handleSearchInput(field: HTMLInputElement, options: SearchOptions = {}): void {
  updateClearButton(field);
  // Also drops a waiting search of another field, because the timer is shared.
  clearTimeout(searchTimeout);
  if (!options.targetId || !hasPartialLoader()) return;
  searchTimeout = setTimeout(() => loadSearchResults(field, options), options.delay ?? 300);
}

export function clearSearch(given?: HTMLInputElement | null, options: SearchOptions = {}): void {
  const field = given ?? document.querySelector<HTMLInputElement>('.search-input');
  if (!field) return;
  field.value = '';
  updateClearButton(field);
  document.querySelector('.search-badge')?.classList.add('hidden');
  if (options.targetId) handleSearchInput(field, options);
  field.focus();
}

function updateClearButton(field: HTMLInputElement): void {
  field.parentElement?.querySelector('.search-clear-btn')?.classList.toggle('hidden', !field.value);
}

function loadSearchResults(
  field: HTMLInputElement,
  { targetId = '', url, minLength = 2 }: SearchOptions,
): void {
  const { value } = field;
  const isLongEnough = value.length >= minLength;
  const target = document.getElementById(targetId);
  const listAddress = url || partialAddressOf(field) || field.dataset.searchUrl;
  // With a `minLength` of 2, one character stops here and the old list stays. An empty field goes
  // on.
  if ((value && !isLongEnough) || !target || !listAddress) return;

  const address = new URL(listAddress, location.origin);
  // `set` replaces an old search text and keeps the other parameters of the address.
  address.searchParams.set('search', value);
  address.searchParams.set('page', '1');
  loadPartial(address, target);

  const badge = document.querySelector('.search-badge');
  badge?.classList.toggle('hidden', !isLongEnough);
  badge?.querySelector('.search-badge-text')?.replaceChildren(value);
}
