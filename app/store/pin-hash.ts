import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from 'node:crypto';

const COST = { N: 16384, r: 8, p: 1 };

function deriveKey(pin: string, salt: Buffer, length: number, options: ScryptOptions): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    scrypt(pin, salt, length, options, (error, key) => (error ? reject(error) : resolve(key)));
  });
}

/** Returns "scrypt$N$r$p$salt$key", with salt and key in base64. */
export async function hashPin(pin: string): Promise<string> {
  const salt = randomBytes(16);
  const key = await deriveKey(pin, salt, 32, COST);
  return ['scrypt', COST.N, COST.r, COST.p, salt.toString('base64'), key.toString('base64')].join('$');
}

/**
 * Returns true if the till can check a PIN with this hash, because it has the form that `hashPin` returns.
 * The key must have at least 16 bytes. A shorter key was cut off, and many wrong PINs would match it.
 */
export function isReadableHash(hash: unknown): hash is string {
  return typeof hash === 'string' && /^scrypt(\$\d+){3}\$[\w+/]{2,}=*\$[\w+/]{22,}=*$/.test(hash);
}

/** A damaged hash, or one in another form, matches no PIN. */
export async function pinMatches(pin: string, hash: unknown): Promise<boolean> {
  if (!isReadableHash(hash)) return false;
  const [, N, r, p, salt = '', key = ''] = hash.split('$');
  const expected = Buffer.from(key, 'base64');
  const cost = { N: Number(N), r: Number(r), p: Number(p) };
  const options = { ...cost, maxmem: 256 * cost.N * cost.r };
  return deriveKey(pin, Buffer.from(salt, 'base64'), expected.length, options).then(
    (actual) => timingSafeEqual(actual, expected),
    () => false,
  );
}
