/** The page's own storage: a value that can't be read counts as absent, one that can't be written is dropped. */
export function readText(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

/** Null removes the key. */
export function writeText(key: string, value: string | null): void {
  try {
    if (value === null) localStorage.removeItem(key);
    else localStorage.setItem(key, value);
  } catch {
    // The till goes on without the memory.
  }
}

export function readJson<Value>(key: string): Value | null {
  try {
    return JSON.parse(readText(key) || 'null');
  } catch {
    return null;
  }
}

export function writeJson(key: string, value: unknown): void {
  writeText(key, value === null ? null : JSON.stringify(value));
}
