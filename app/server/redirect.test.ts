/*
 * Checks the rules for the next request after a redirect, without a network: which method, headers
 * and body it keeps, and when there is none.
 */
import { expect, it } from 'vitest';
import { redirectedRequest } from './redirect.ts';

const postRequest = {
  url: new URL('https://shop.example/api/login'),
  method: 'POST',
  headers: { 'Content-Type': 'application/json', 'X-Shop-Code': 'corner' },
  body: '{}',
};

it.each([
  [301, 'GET'],
  [302, 'GET'],
  [303, 'GET'],
  [307, 'POST'],
  [308, 'POST'],
])('after a redirect with %i, a POST request becomes a %s request', (status, method) => {
  const next = redirectedRequest(postRequest, status, '/moved');
  expect(next?.url.href).toBe('https://shop.example/moved');
  expect(next).toMatchObject({ method, headers: { 'X-Shop-Code': 'corner' } });
  expect(next?.body).toBe(method === 'POST' ? '{}' : undefined);
  // `Content-Type` describes a body, so it must go when the body goes, while the shop's header
  // stays.
  expect('Content-Type' in next!.headers).toBe(method === 'POST');
});

// 304 is no redirect even with an address, and 302 is none without one.
it('other answers are not redirects', () => {
  expect(redirectedRequest(postRequest, 304, '/moved')).toBeNull();
  expect(redirectedRequest(postRequest, 302, undefined)).toBeNull();
});

it('a redirect from https to http is refused, because it would send the token unencrypted', () => {
  expect(() => redirectedRequest(postRequest, 308, 'http://shop.example/api/login')).toThrow('refused');
});
