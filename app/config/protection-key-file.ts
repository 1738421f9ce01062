import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { writeFileAtomically } from './durable-files.ts';
import type { Protection } from './protection.ts';

const CIPHER = 'aes-256-gcm';
const KEY_BYTES = 32;
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

/** For systems other than Windows: encrypts with a random key from a file that only the user can read. */
export function keyFileProtection(folder: string): Protection {
  const keyPath = join(folder, 'token.key');

  function readOrCreateKey(): Buffer {
    const key = readKey(keyPath);
    if (key?.length === KEY_BYTES) return key;
    const newKey = randomBytes(KEY_BYTES);
    mkdirSync(folder, { recursive: true });
    writeFileAtomically(keyPath, newKey.toString('base64'), 0o600);
    return newKey;
  }

  return {
    conceal(text) {
      const nonce = randomBytes(NONCE_BYTES);
      const cipher = createCipheriv(CIPHER, readOrCreateKey(), nonce);
      const body = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
      return Buffer.concat([nonce, cipher.getAuthTag(), body]).toString('base64');
    },
    reveal(concealed) {
      const key = readKey(keyPath);
      if (!key) throw new Error('The key file is missing');
      const bytes = Buffer.from(concealed, 'base64');
      const bodyStart = NONCE_BYTES + TAG_BYTES;
      const decipher = createDecipheriv(CIPHER, key, bytes.subarray(0, NONCE_BYTES), {
        authTagLength: TAG_BYTES,
      });
      decipher.setAuthTag(bytes.subarray(NONCE_BYTES, bodyStart));
      return Buffer.concat([decipher.update(bytes.subarray(bodyStart)), decipher.final()]).toString('utf8');
    },
  };
}

/**
 * Null if there is no key file yet. Throws if the file can't be read. Otherwise a new key would replace it,
 * and the till could never again decrypt what it has saved.
 */
function readKey(path: string): Buffer | null {
  try {
    return Buffer.from(readFileSync(path, 'utf8'), 'base64');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
    throw error;
  }
}
