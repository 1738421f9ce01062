import { scrypt, timingSafeEqual } from 'node:crypto';

/**
 * Compares a PIN with a hash in the form in which the server sends `pin_hash`:
 * `scrypt$16384$8$1$<salt>$<key>`, the three numbers being the cost, the last two texts base64. A hash of
 * another form matches nothing.
 */
export async function pinMatches(pin: string, hash: string | null | undefined): Promise<boolean> {
  const [method, N, r, p, salt, key] = (hash ?? '').split('$');
  if (method !== 'scrypt' || !salt || !key) return false;
  const expected = Buffer.from(key, 'base64');
  const cost = { N: Number(N), r: Number(r), p: Number(p), maxmem: 256 * Number(N) * Number(r) };
  const actual = await new Promise<Buffer>((resolve, reject) => {
    scrypt(String(pin), Buffer.from(salt, 'base64'), expected.length, cost, (error, derived) =>
      error ? reject(error) : resolve(derived),
    );
  });
  return timingSafeEqual(actual, expected);
}
