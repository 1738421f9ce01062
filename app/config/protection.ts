/**
 * Encrypts a short text, so that only the user who runs the program can read it. Both methods throw if the
 * system refuses. `reveal` also throws if another user or another machine has encrypted the text.
 */
export interface Protection {
  conceal(text: string): string;
  reveal(concealed: string): string;
}

/** Returns the protection for this operating system. */
export async function systemProtection(userDataPath: string): Promise<Protection> {
  if (process.platform === 'win32') {
    const { windowsProtection } = await import('./protection-windows.ts');
    return windowsProtection();
  }
  const { keyFileProtection } = await import('./protection-key-file.ts');
  return keyFileProtection(userDataPath);
}
