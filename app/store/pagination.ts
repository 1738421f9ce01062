export interface PageInfo {
  page: number;
  pages: number;
  total: number;
}

/** Returns one page of a list. If the page does not exist, returns the nearest one. */
export function paginate<Item>(
  list: Item[],
  requestedPage: number,
  size: number,
): PageInfo & { items: Item[] } {
  const pages = Math.max(1, Math.ceil(list.length / size));
  const page = Math.min(Math.max(1, Math.trunc(requestedPage) || 1), pages);
  return { items: list.slice((page - 1) * size, page * size), page, pages, total: list.length };
}
