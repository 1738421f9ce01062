/** The window's markup is the site's, and may lack any field. */

export function findField(name: string): HTMLInputElement | null {
  return document.getElementById(`new-product-${name}`) as HTMLInputElement | null;
}

export function findList(name: string): HTMLSelectElement | null {
  return document.getElementById(`new-product-${name}`) as HTMLSelectElement | null;
}

export function fieldText(name: string): string {
  return findField(name)?.value.trim() ?? '';
}

export function setFieldValue(field: HTMLElement | null, value: string | number): void {
  if (field) (field as HTMLInputElement).value = String(value);
}

/** The answer's JSON, whatever its status. Rejects when there is none. */
export async function fetchSiteJson<Answer>(path: string): Promise<Answer> {
  return (await fetch(path, { credentials: 'same-origin' })).json();
}
