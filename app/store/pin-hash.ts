import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';

/** Work factor N, block size r and parallelisation p; kept in each hash, so they can grow later. */
const COST = { N: 16384, r: 8, p: 1 };
const KEY_BYTES = 32;

function derive(pin: string, salt: Buffer, cost: typeof COST, length: number): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    const options = { ...cost, maxmem: 256 * cost.N * cost.r };
    scrypt(pin, salt, length, options, (error, key) => (error ? reject(error) : resolve(key)));
  });
}

/** `scrypt$16384$8$1$<salt>$<key>`, the last two in base64: the form in which the server sends `pin_hash`. */
export async function hashPin(pin: string): Promise<string> {
  const salt = randomBytes(16);
  const key = await derive(pin, salt, COST, KEY_BYTES);
  return ['scrypt', COST.N, COST.r, COST.p, salt.toString('base64'), key.toString('base64')].join('$');
}

/** False also for a hash of a form that this version does not know. */
export async function pinMatches(pin: string, hash: string | null | undefined): Promise<boolean> {
  const [method, N, r, p, salt, key] = (hash ?? '').split('$');
  if (method !== 'scrypt' || !salt || !key) return false;
  const expected = Buffer.from(key, 'base64');
  const cost = { N: Number(N), r: Number(r), p: Number(p) };
  const actual = await derive(pin, Buffer.from(salt, 'base64'), cost, expected.length);
  return timingSafeEqual(actual, expected);
}
