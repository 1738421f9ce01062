import { expect, test } from 'vitest';
import { pushes, requests } from './contract.ts';
import { pathOf } from './declare.ts';

test('each request and event has its own place on the page’s object', () => {
  const places = [
    ...Object.entries(requests).map(([name, how]) => pathOf(name, how, false)),
    ...Object.entries(pushes).map(([name, how]) => pathOf(name, how, true)),
  ];
  expect(new Set(places).size).toBe(places.length);
  for (const place of [
    'getOnlineStatus',
    'healWindowFocus',
    'checkForAppUpdates',
    'customerDisplay.showAmount',
    'print.escposGet',
    'printer.onQueueProblem',
    'scanner.onCode',
    'onPosVer',
  ]) {
    expect(places).toContain(place);
  }
});
