/*
 * Checks `isSameServer` with pairs of shop server and opened address, including lookalike hosts
 * and a missing server.
 */
import { expect, test } from 'vitest';
import { isSameServer } from './same-server.ts';

test.each([
  ['http://shop.kz', 'https://shop.kz/pos', true],
  ['http://shop.kz', 'https://www.shop.kz/pos', true],
  ['https://www.shop.kz', 'https://shop.kz/pos', true],
  ['https://old.kz', 'https://kassa.torvel.example/pos', true],
  ['https://shop.kz', 'http://shop.kz/pos', false],
  ['https://shop.kz', 'https://shop.kz:8443/pos', false],
  ['https://shop.kz', 'https://shop.kz.hotel.kz/pos', false],
  ['https://shop.kz', 'https://shop.kz@hotel.kz/pos', false],
  ['https://shop.kz', 'https://other.shop.kz/pos', false],
  ['https://old.kz', 'http://torvel.example/pos', false],
  [null, 'https://torvel.example/pos', false],
])('for a till with the server %s, %s is an address of this server: %s', (server, address, same) => {
  // The table lists the server first, but the function takes the address first. With a null
  // server, even a platform address gives false.
  expect(isSameServer(address, server)).toBe(same);
});
