/*
 * Checks the bridge between page and host without a browser. The first test compares the paths
 * that the declarations lead to. The second runs the generated script in a bare `node:vm` context
 * and plays the host itself: it reads requests from the binding and replies through the receiver
 * object.
 */
import { createContext, runInContext } from 'node:vm';
import { expect, test } from 'vitest';
import { pushes, requests } from './contract.ts';
import { pathOf } from './declare.ts';
import { BINDING, bridgeScript, RECEIVER } from './page-script.ts';

test('each request and each event has a method of its own on `DesktopBridge`', () => {
  const paths = [
    ...Object.entries(requests).map(([name, how]) => pathOf(name, how, false)),
    ...Object.entries(pushes).map(([name, how]) => pathOf(name, how, true)),
  ];
  // `mergeDeclarations` compares names, not paths. Two names with the same path would pass it, and
  // in `addMethod` the later method would replace the earlier one.
  expect(new Set(paths).size).toBe(paths.length);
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
    expect(paths).toContain(place);
  }
});

test('each call of a page gets its own answer, and a listener that fails does not stop the others', async () => {
  const calls: unknown[] = [];
  const received: unknown[] = [];
  const page = createContext({
    [BINDING]: (text: string) => calls.push(JSON.parse(text)),
    reportError: (error: Error) => received.push(error.message),
    document: { readyState: 'complete' },
    Event: class {},
    dispatchEvent() {},
  });
  runInContext(bridgeScript(['set-zoom', 'window:heal-focus']), page);
  const { DesktopBridge: bridge, [RECEIVER]: host } = page;

  // The script cuts off the trailing `undefined` and fills missing arguments from the declared
  // defaults, hence `[2]` and `[{}]` below.
  const answers = Promise.allSettled([bridge.setZoom(2, undefined), bridge.healWindowFocus()]);
  expect(calls).toEqual([
    { id: 1, name: 'set-zoom', args: [2] },
    { id: 2, name: 'window:heal-focus', args: [{}] },
  ]);
  // The replies come in reverse order, so only the id can match them to their calls.
  host.fail(2, 'no window');
  host.answer(1, 'done');
  expect(await answers).toMatchObject([{ value: 'done' }, { reason: { message: 'no window' } }]);

  bridge.onOnlineStatusChanged(() => {
    throw new Error('broken');
  });
  bridge.onOnlineStatusChanged((status: object) => received.push(status));
  host.push('online-status-changed', { online: false });
  for (const listener of ['first', 'second']) bridge.onPosVer(() => received.push(listener));
  host.push('pos-ver', { sig: 'a' });
  expect(received).toEqual(['broken', { online: false }, 'second']);
});
