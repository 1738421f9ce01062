/** Reads the page's own storage. A value that can't be read counts as missing. */
export function readStoredText(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

/** Writes to the page's own storage. Null removes the key. */
export function writeStoredText(key: string, value: string | null): void {
  try {
    if (value === null) localStorage.removeItem(key);
    else localStorage.setItem(key, value);
  } catch {
    // The till also works without the stored value.
  }
}

export function readStoredJson<Value>(key: string): Value | null {
  try {
    return JSON.parse(readStoredText(key) || 'null');
  } catch {
    return null;
  }
}

export function writeStoredJson(key: string, value: unknown): void {
  writeStoredText(key, value === null ? null : JSON.stringify(value));
}
