/** All that the scripts know of the library with which the site's list pages replace a part of themselves. */

export function hasPartialLoader(): boolean {
  return Boolean(window.partialLoader);
}

export function loadPartial({ pathname, search }: URL, target: Element): void {
  window.partialLoader?.load(pathname + search, target);
}

/** The address that an element names for the loader: `data-partial-get`. */
export function partialAddressOf(element: HTMLElement): string | undefined {
  return element.dataset.partialGet;
}
