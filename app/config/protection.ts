/**
 * Keeps a short text unreadable for everybody but the user that this program runs as. Both methods throw
 * when the system refuses; `reveal` also does so for a text that another user or machine protected.
 */
export interface Protection {
  conceal(text: string): string;
  reveal(concealed: string): string;
}

/** The protection of the system that this program runs on. */
export async function systemProtection(userDataPath: string): Promise<Protection> {
  if (process.platform === 'win32') {
    const { windowsProtection } = await import('./protection-windows.ts');
    return windowsProtection();
  }
  const { keyFileProtection } = await import('./protection-key-file.ts');
  return keyFileProtection(userDataPath);
}
