/*
 * Turns a PIN into a salted scrypt text and checks an entered PIN against such a text. Costs and
 * salt travel inside the text, so `pinMatches` reads them from there and not from `SCRYPT_COST`.
 */
import { randomBytes, scryptSync, timingSafeEqual } from 'node:crypto';

const SCRYPT_COST = { N: 16384, r: 8, p: 1 };

/**
 * Returns "scrypt$N$r$p$salt$hash". The tills get this text too, and check PINs with it while they
 * are offline.
 */
export function hashPin(pin: string): string {
  const salt = randomBytes(16);
  const hash = scryptSync(pin, salt, 32, SCRYPT_COST);
  return [
    'scrypt',
    SCRYPT_COST.N,
    SCRYPT_COST.r,
    SCRYPT_COST.p,
    salt.toString('base64'),
    hash.toString('base64'),
  ].join('$');
}

export function pinMatches(pin: unknown, storedHash: string | null): boolean {
  const [method, N, r, p, salt, hash] = (storedHash ?? '').split('$');
  if (method !== 'scrypt' || !salt || !hash || typeof pin !== 'string') return false;
  const expected = Buffer.from(hash, 'base64');
  // `timingSafeEqual` throws on buffers of unequal length, so the new hash is derived at the
  // length of the stored one.
  const actual = scryptSync(pin, Buffer.from(salt, 'base64'), expected.length, {
    N: Number(N),
    r: Number(r),
    p: Number(p),
  });
  return timingSafeEqual(actual, expected);
}
