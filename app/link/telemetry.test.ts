/*
 * Checks which events reach the page after a failed sync or a debug call. One telemetry object and
 * one mocked `push` serve all the tests here.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import type { MainWindow } from '../host.ts';
import { createTelemetry } from './telemetry.ts';

const pushEvent = vi.fn();
const telemetry = createTelemetry({ window: { push: pushEvent } as unknown as MainWindow });

beforeEach(() => {
  // `mockReset` removes the implementation as well as the recorded calls, so a `push` that throws
  // stays within its own test.
  pushEvent.mockReset();
});

it.each([
  [new Error('Request timeout'), 'pos.sync.timeout', 'Request timeout'],
  [new Error('x'.repeat(250)), 'pos.sync.failed', 'x'.repeat(200)],
  ['plain text', 'pos.sync.failed', 'plain text'],
  [undefined, 'pos.sync.failed', ''],
])('a failed synchronisation is reported to support', (error, event_type, text) => {
  // Only the exact text "Request timeout" gives the timeout event. A text of 250 characters is cut
  // to 200, and a missing error becomes an empty text.
  telemetry.trackSyncError('stock', '/api/cashier-app/stock', error);
  const details = { stage: 'stock', endpoint: '/api/cashier-app/stock', error: text };
  expect(pushEvent).toHaveBeenCalledExactlyOnceWith('pos-debug-event', { event_type, details });
});

it('a request that the host has cancelled while going offline is not reported', () => {
  telemetry.trackSyncError('stock', '/stock', Object.assign(new Error('x'), { code: 'ABORTED_OFFLINE' }));
  expect(pushEvent).not.toHaveBeenCalled();
});

it('an event that can not be sent does not disturb the caller', () => {
  pushEvent.mockImplementation(() => {
    throw new Error('the window is closing');
  });
  expect(() => telemetry.trackDebugEvent('pos.print.result')).not.toThrow();
  expect(pushEvent).toHaveBeenCalledWith('pos-debug-event', { event_type: 'pos.print.result', details: {} });
});
