import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { ean13 } from './goods/codes.ts';
import { createShop, type Shop } from './server.ts';

let shop: Shop;
beforeAll(async () => {
  shop = await createShop();
});
afterAll(() => shop.close());

const post = (path: string, body: unknown) =>
  fetch(shop.url + path, { method: 'POST', body: JSON.stringify(body) });

describe('what the shop sells', () => {
  test('has about 300 products, each with a valid code', () => {
    const products = shop.db.prepare('SELECT name, barcode, price, is_universal FROM products').all();
    expect(products.length).toBeGreaterThan(280);
    for (const { name, barcode, price, is_universal } of products) {
      const code = String(barcode);
      expect(code.length === 7 ? code.slice(0, 2) : ean13(code.slice(0, 12)), String(name)).toBe(
        code.length === 7 ? '27' : code,
      );
      if (!is_universal) expect(price, String(name)).toBeGreaterThan(0);
    }
  });
});

describe('pairing', () => {
  test('a code binds its register once and names what the till needs to connect', async () => {
    const code = shop.pairingCode(2);
    const answer = await post('/api/cashier-app/pair', { code, app_version: '3.1.4' });
    expect(answer.headers.get('access-control-allow-origin')).toBe('*');
    const paired = await answer.json();
    expect(paired).toMatchObject({ success: true, store_id: 1, cash_register: { id: 2, name: 'Касса 2' } });

    const again = await post('/api/cashier-app/pair', { code });
    expect([again.status, (await again.json()).success]).toEqual([404, false]);
    expect(shop.pairingCode(2)).not.toBe(code);

    const { shop_code, token } = paired;
    const connected = await (await post('/api/cashier-app/connect', { shop_code, token })).json();
    expect(connected).toMatchObject({ success: true, store_id: 1, pos_rounding_mode: 'none' });
    const refused = await post('/api/cashier-app/connect', { shop_code, token: 'guess' });
    expect([refused.status, (await refused.json()).success]).toEqual([401, false]);
  });
});
