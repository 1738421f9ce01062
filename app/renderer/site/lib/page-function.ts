/** Calls a global function of the site's page; a page that has no use for it need not define it. */
export function callPageFunction(name: string, ...values: unknown[]): void {
  const pageFunction: unknown = Reflect.get(window, name);
  if (typeof pageFunction === 'function') pageFunction(...values);
}
