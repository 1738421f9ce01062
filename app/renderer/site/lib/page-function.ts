/** Calls a global function of the site's page; a page that has no use for it need not define it. */
export function callPage(name: string, ...values: unknown[]): void {
  const found: unknown = Reflect.get(window, name);
  if (typeof found === 'function') found(...values);
}
