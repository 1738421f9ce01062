/** The window's markup is the site's, and may lack any field. */

export function field(name: string): HTMLInputElement | null {
  return document.getElementById(`new-product-${name}`) as HTMLInputElement | null;
}

export function list(name: string): HTMLSelectElement | null {
  return document.getElementById(`new-product-${name}`) as HTMLSelectElement | null;
}

export function textOf(name: string): string {
  return field(name)?.value.trim() ?? '';
}

export function write(into: HTMLElement | null, value: string | number): void {
  if (into) (into as HTMLInputElement).value = String(value);
}

/** The answer's JSON, whatever its status. Rejects when there is none. */
export async function askSite<Answer>(path: string): Promise<Answer> {
  return (await fetch(path, { credentials: 'same-origin' })).json();
}
