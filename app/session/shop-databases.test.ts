/*
 * Checks which local database a till gets when it is paired with a server. databaseFor receives
 * the present config and the new shop, and its result is merged into the config, so a later
 * pairing can find what an earlier one remembered. The expected names show the rules: the first
 * shop has its plain code, another server adds its address, and a known token leads back to its
 * database.
 */
import { expect, onTestFinished, test } from 'vitest';
import { defaultConfig } from '../config/schema.ts';
import { DOMAIN_MIGRATION } from '../records/servers.ts';
import { databaseFor } from './shop-databases.ts';

/**
 * The token is the address unless one is given, so two addresses normally have different tokens
 * too. The capital letter in the code shows that names are in lower case.
 */
const shopAt = (server_url: string, token = server_url) => ({ server_url, shop_code: 'Corner', token });

test.each([
  ['http://shop.test', 'https://www.Shop.test', 'corner'],
  ['https://torvel-shop.example', 'https://kassa.torvel.example', 'corner'],
  ['https://torvel.example', 'https://test.torvel.example', 'corner@test.torvel.example'],
  ['http://10.0.0.2:80', 'http://10.0.0.2:81', 'corner@10.0.0.2:81'],
  ['https://host.test/a', 'https://host.test/b', 'corner@host.test/b'],
])('a till that was paired with %s and then with %s uses the database "%s"', (first, second, name) => {
  expect(databaseFor({ ...defaultConfig, ...shopAt(first) }, shopAt(second)).database_name).toBe(name);
});

test('after the server has moved the till, the old and the new address lead to the same database', () => {
  const [old, moved, other] = [
    shopAt('https://old.test'),
    shopAt('https://torvel.example'),
    shopAt('https://other.test'),
  ];
  // The new address is merged without asking databaseFor about it, as when the server moves the
  // till by itself.
  const paired = { ...defaultConfig, ...databaseFor(defaultConfig, old), ...moved };
  const elsewhere = { ...paired, ...databaseFor(paired, other), ...other };
  const names = [other, old, moved].map((shop) => databaseFor(elsewhere, shop).database_name);
  expect(names).toEqual(['corner@other.test', 'corner', 'corner']);
});

test('a move between any two addresses of the deployment keeps the database with its unsent sales', () => {
  // The object is shared by the whole module, so it is changed in place and restored afterwards. A
  // shallow copy is enough, because legacyHosts is replaced and not edited.
  const migrationBefore = { ...DOMAIN_MIGRATION };
  onTestFinished(() => void Object.assign(DOMAIN_MIGRATION, migrationBefore));
  Object.assign(DOMAIN_MIGRATION, { legacyHosts: ['www.old.test:8443'], target: 'https://new.test' });
  const paired = { ...defaultConfig, ...shopAt('https://www.old.test:8443') };
  expect(databaseFor(paired, shopAt('https://new.test')).database_name).toBe('corner');
});

test('a server with a known token keeps its database, and a new server at its old address gets another one', () => {
  let config = { ...defaultConfig, ...shopAt('http://10.0.0.2:80', 'first') };
  // The third shop comes to an address whose plain and "@" names are both taken, so it gets a name
  // with "#". Later "first" and "second" are recognised by their tokens at new addresses, while
  // "fourth" keeps "corner" because the address has not changed.
  const names = [
    shopAt('http://10.0.0.2:81', 'first'),
    shopAt('http://10.0.0.2:80', 'second'),
    shopAt('http://10.0.0.2:82', 'second'),
    shopAt('http://10.0.0.2:80', 'third'),
    shopAt('http://10.0.0.9', 'first'),
    // The same shop with a new token.
    shopAt('http://10.0.0.9', 'fourth'),
    // This address now belongs to another shop.
    shopAt('http://10.0.0.9', 'second'),
  ].map((shop) => {
    // The order matters: databaseFor must see the config from before this pairing, and the shop's
    // own settings are merged last.
    config = { ...config, ...databaseFor(config, shop), ...shop };
    return config.database_name;
  });
  // Port 80 is the default of http, so it does not appear in the name.
  const [second, third] = ['corner@10.0.0.2', expect.stringMatching(/^corner#/)];
  expect(names).toEqual(['corner', second, second, third, 'corner', 'corner', second]);
  // The remembered databases must not contain a token in readable form.
  expect(JSON.stringify(config.shop_databases)).not.toMatch(/first|second|third|fourth/);
});

test('a server that has moved keeps its database even if the shop code contains "@"', () => {
  const shop = (server_url: string, token: string) => ({ server_url, shop_code: 'lavka@mail', token });
  let config = { ...defaultConfig, ...shop('http://10.0.0.2', 'first') };
  for (const next of [shop('http://10.0.0.3', 'second'), shop('http://10.0.0.4', 'second')])
    config = { ...config, ...databaseFor(config, next), ...next };
  expect(config.database_name).toBe('lavka@mail@10.0.0.3');
});
