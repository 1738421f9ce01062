/*
 * Checks how raw scanner input becomes something readable: bytes cut into codes, a port's verdict,
 * and keyboards read from CSV. No device is needed, because the bytes are made from strings and
 * the clock is simulated.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { parseDevicesCsv } from './keyboards.ts';
import { probeResult } from './listen.ts';
import { createScanSplitter } from './scan-splitter.ts';

// `createTestSplitter` switches to fake timers, which would otherwise leak into the next test.
afterEach(() => void vi.useRealTimers());

function createTestSplitter() {
  vi.useFakeTimers();
  const codes: string[] = [];
  const { addBytes } = createScanSplitter((code, reason) => codes.push(`${code} ${reason}`));
  // With latin1 each character becomes one byte, so `\xa0` arrives as the single byte 0xA0.
  return { codes, addText: (text: string) => addBytes(Buffer.from(text, 'latin1')) };
}

// In the steps, a string is a chunk of bytes and a number is a pause in milliseconds. Each chunk
// restarts the 80 ms of silence, so two pauses of 79 give no code, but a pause of 80 does. The
// 9000 bytes of noise exceed the limit of 8192 and are dropped at once, so the next code comes out
// alone.
test.each<[string, (string | number)[], string[]]>([
  ['CR LF ends one code', ['4870004110250\r\n'], ['4870004110250 suffix']],
  ['two at once', ['111\r222\n33', '3\r'], ['111 suffix', '222 suffix', '333 suffix']],
  ['no suffix, in two halves', ['4870', 79, '0041', 79], []],
  ['and then a silence', ['4870', 79, '0041', 80], ['48700041 idle']],
  ['too short, or only control bytes', ['12\r', '\x02\x03\x7f\x1e\r'], []],
  ['GS stays, blanks go', ['\x02 \xa001\x1d93 \x03\r'], ['01\x1d93 suffix']],
  ['endless noise', ['x'.repeat(9000), 80, '123\r'], ['123 suffix']],
])('%s', (_, steps, expected) => {
  const { codes, addText } = createTestSplitter();
  for (const step of steps) typeof step === 'number' ? vi.advanceTimersByTime(step) : addText(step);
  expect(codes).toEqual(expected);
});

test('a code stays whole even if the host was busy while it arrived', () => {
  const { codes, addText } = createTestSplitter();
  addText('4870');
  // The clock jumps ahead by 500 ms, so the timer due after 80 seems 420 late. That is over the 40
  // allowed, so the splitter waits again and does not emit `4870`.
  const now = vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 500);
  vi.advanceTimersByTime(80);
  addText('0041\r');
  now.mockRestore();
  expect(codes).toEqual(['48700041 suffix']);
});

// CR and LF count as unprintable: 13 of 15 bytes give 87 %, but 3 of 5 give only 60 %, so a very
// short code is judged unreadable.
test.each([
  ['4870004110250\r\n', { printable: 87, readable: true, text: '4870004110250' }],
  ['123\r\n', { printable: 60, readable: false, hex: '31 32 33 0d 0a' }],
  // 16 of 23 bytes are printable. That is less than 70 %, but it is rounded to 70.
  [`${'1'.repeat(16)}${'\xff'.repeat(7)}`, { printable: 70, readable: false }],
  ['', { bytes: 0, readable: false, verdict: expect.stringMatching(/^Ничего не пришло/) }],
])('the check of a port tells whether %j is readable', (text, result) => {
  expect(probeResult('COM3', 9600, [Buffer.from(text, 'latin1')])).toMatchObject(result);
});

// A row without a complete second cell is left out, as with the cut last line. A missing status
// only becomes empty.
test('the list of keyboards can be read even if its end is missing', () => {
  const csv = [
    '"Name","DeviceID","Status"',
    '"Клавиатура ""HID"", 2","hid\\VID_1eab&PID_1a03\\7&1","OK"',
    '""',
    '"Стандартная PS/2","ACPI\\PNP0303\\4&2"',
    '"Обрыв","HID\\VID_',
  ];
  expect(parseDevicesCsv(csv.join('\r\n'))).toMatchObject([
    { name: 'Клавиатура "HID", 2', status: 'OK', vid: '1EAB', pid: '1A03', vendor: 'Newland', usb: true },
    { name: 'Стандартная PS/2', status: '', vid: '', vendor: '', usb: false },
  ]);
});
