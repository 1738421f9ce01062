/** The page's own storage: a value that can't be read counts as absent, one that can't be written is dropped. */
export function readStoredText(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

/** Null removes the key. */
export function writeStoredText(key: string, value: string | null): void {
  try {
    if (value === null) localStorage.removeItem(key);
    else localStorage.setItem(key, value);
  } catch {
    // The till goes on without the memory.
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
