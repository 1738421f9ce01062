/** The fields of the new-product window. The site provides its markup, and any field may be missing. */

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

/** Returns the JSON of the answer, also for an error status. Rejects if the answer has no JSON. */
export async function fetchSiteJson<Answer>(path: string): Promise<Answer> {
  return (await fetch(path, { credentials: 'same-origin' })).json();
}
