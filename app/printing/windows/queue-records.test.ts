import { expect, test } from 'vitest';
import { placeOnTape } from './placement.ts';
import { queueFromInfo, waitingJobs } from './queue-records.ts';

const printerInfo = { name: 'XP-80', port: 'USB001', driver: 'XP-80C', attributes: 0x40, status: 0 };

test.each([
  [{}, { virtual: false, details: true, work_offline: false, status: [] }],
  [
    { attributes: 0x440, status: 0x400011 },
    { work_offline: true, status: ['paused', 'paper_out', 'door_open'] },
  ],
  [{ port: 'PORTPROMPT:' }, { virtual: true }],
  [{ port: 'nul:' }, { virtual: true }],
  [{ port: 'own-monitor', driver: 'Some PDF Writer' }, { virtual: true }],
  [{ port: 'IP_192.0.2.7', driver: 'Laser PDF' }, { virtual: false }],
  [{ name: '\\\\office\\XP-80', attributes: 0x10 }, { details: false }],
])('the state of a print queue is read from %j', (info, queue) => {
  expect(queueFromInfo({ ...printerInfo, ...info })).toMatchObject(queue);
});

test('printed documents that a queue keeps do not count as waiting jobs', () => {
  const job = {
    document: 'Чек',
    statusText: null,
    submitted: Uint16Array.of(2026, 12, 6, 26, 9, 30, 5, 250),
  };
  const jobs = [0x80, 0x1010, 0x52].map((status, id) => ({ ...job, id, status }));
  const queuedAt = Date.parse('2026-12-26T09:30:05.250Z');
  expect(waitingJobs(jobs)).toEqual([
    { id: 2, doc: 'Чек', status: ['error', 'printing', 'paper_out'], statusText: '', queuedAt },
  ]);
});

test.each([
  ['within its reach stays', { from: 40, to: 600 }, 32, { left: -32, scale: 1 }],
  ['over the right edge moves left', { from: 40, to: 600 }, 0, { left: -24, scale: 1 }],
  ['over the left edge moves right', { from: 0, to: 500 }, 32, { left: 0, scale: 1 }],
  ['wider than the head shrinks', { from: 0, to: 640 }, 32, { left: 0, scale: 0.9 }],
])('the black part of a picture %s', (_, ink, offset, placing) => {
  expect(placeOnTape(ink, { offset, width: 576 })).toEqual(placing);
});
