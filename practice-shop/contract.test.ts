/*
 * Compares the contract with the practice shop's real routes in both directions, so that an API
 * request added to only one of them fails.
 */
import { expect, test } from 'vitest';
import { contract, extras } from './contract.ts';
import { allRoutes } from './routes.ts';

/** Only the practice shop's own office sends these. */
const officeRequests = ['POST /api/products', 'POST /api/products/delete'];

test('the contract has every request that the shop answers, and a reason for every extra', () => {
  const served = Object.keys(Object.assign({}, ...allRoutes)).filter((route) => route.includes(' /api/'));
  const named = Object.keys(contract).map((request) => request.split('?')[0]);
  expect(named.filter((request) => request!.includes(' /api/')).sort()).toEqual(
    served.filter((route) => !officeRequests.includes(route)).sort(),
  );
  // "+client_token" yields `client_token`. Several requests mark the same extra, so duplicates are
  // dropped first.
  const marked = JSON.stringify(contract).match(/(?<=\+)\w+/g)!;
  expect([...new Set(marked)].sort()).toEqual(Object.keys(extras).sort());
});
