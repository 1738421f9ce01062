import { type ScryptOptions, scrypt, timingSafeEqual } from 'node:crypto';

function deriveKey(pin: string, salt: Buffer, length: number, options: ScryptOptions): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    scrypt(pin, salt, length, options, (error, key) => (error ? reject(error) : resolve(key)));
  });
}

/**
 * Compares a PIN with the `pin_hash` from the server. Its form is "scrypt$N$r$p$salt$key", with salt and key
 * in base64. A hash that does not begin with "scrypt$" matches no PIN.
 */
export async function pinMatches(pin: string, hash: string | null | undefined): Promise<boolean> {
  const [method, N, r, p, salt, key] = (hash ?? '').split('$');
  if (method !== 'scrypt' || !salt || !key) return false;
  const expected = Buffer.from(key, 'base64');
  const cost = { N: Number(N), r: Number(r), p: Number(p) };
  const options = { ...cost, maxmem: 256 * cost.N * cost.r };
  return timingSafeEqual(
    await deriveKey(pin, Buffer.from(salt, 'base64'), expected.length, options),
    expected,
  );
}
