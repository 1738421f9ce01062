/*
 * Checks which servers the till asks with a code, and which address it saves from the answer.
 */
import { expect, test } from 'vitest';
import { PAIR_DEFAULT_SERVERS, pairServers, serverToSave } from './servers.ts';

const [first, second] = PAIR_DEFAULT_SERVERS as [string, string];

// A foreign address goes first, without its end slashes, and the defaults follow. An address
// without a scheme adds nothing.
test.each([
  ['', [first, second]],
  [' https://my.shop.kz// ', ['https://my.shop.kz', first, second]],
  [second, [second, first]],
  ['my.shop.kz', [first, second]],
  ['https://torvel-shop.example', [first, second]],
  ['https://old.torvel-shop.example/', [first, second]],
  ['https://nottorvel-shop.example', ['https://nottorvel-shop.example', first, second]],
])('with the address %j in its field, the till asks %j for its shop', (typed, servers) => {
  expect(pairServers(typed)).toEqual(servers);
});

// A named address needs https and an accepted host, and its path is dropped. Text before `@` is a
// user name, not the host.
test.each([
  ['https://kassa.torvel.example/pos/login?x=1', 'https://kassa.torvel.example'],
  ['http://kassa.torvel.example', 'http://localhost:8080'],
  ['https://kassa.torvel.example.evil.kz', 'http://localhost:8080'],
  ['https://kassa.torvel.example@evil.kz', 'http://localhost:8080'],
  ['kassa.torvel.example', 'http://localhost:8080'],
  [undefined, 'http://localhost:8080'],
])('if a pairing answer names the address %j, the till saves %j', (named, saved) => {
  expect(serverToSave(named, 'http://localhost:8080')).toBe(saved);
});
