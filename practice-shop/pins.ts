import { randomBytes, scryptSync, timingSafeEqual } from 'node:crypto';

const cost = { N: 16384, r: 8, p: 1 };

/** "scrypt$N$r$p$salt$hash": the tills check a PIN against the same text while the shop is out of reach. */
export function hashPin(pin: string): string {
  const salt = randomBytes(16);
  const hash = scryptSync(pin, salt, 32, cost);
  return ['scrypt', cost.N, cost.r, cost.p, salt.toString('base64'), hash.toString('base64')].join('$');
}

export function pinMatches(pin: unknown, kept: string | null): boolean {
  const [method, N, r, p, salt, hash] = (kept ?? '').split('$');
  if (method !== 'scrypt' || !salt || !hash || typeof pin !== 'string') return false;
  const expected = Buffer.from(hash, 'base64');
  const found = scryptSync(pin, Buffer.from(salt, 'base64'), expected.length, {
    N: Number(N),
    r: Number(r),
    p: Number(p),
  });
  return timingSafeEqual(found, expected);
}
