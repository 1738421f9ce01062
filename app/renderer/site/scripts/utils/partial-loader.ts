/**
 * The site's pages with lists have a library that replaces a part of the page. Only this
 * file knows how to call it.
 */

export function hasPartialLoader(): boolean {
  return Boolean(window.partialLoader);
}

export function loadPartial({ pathname, search }: URL, target: Element): void {
  window.partialLoader?.load(pathname + search, target);
}

/** The address for the loader, from the element's attribute `data-partial-get`. */
export function partialAddressOf(element: HTMLElement): string | undefined {
  return element.dataset.partialGet;
}
