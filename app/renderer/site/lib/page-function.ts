/** Calls a global function of the site's page. Does nothing if the page doesn't define it. */
export function callPageFunction(name: string, ...values: unknown[]): void {
  const pageFunction: unknown = Reflect.get(window, name);
  if (typeof pageFunction === 'function') pageFunction(...values);
}
