/*
 * Tests the customer display from the bytes of its protocol up to the answers that the pages get.
 * The first tests need no port: they check the formatting, or replace the serial module with
 * fakes. The tests on a cable connect the till to a practice display on COM2, and compare what the
 * till answers with what the display heard. They cover the port's whole life: opening, loss,
 * change, conflict and release.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { hasCables } from '../../../practice-shop/counter/cable.ts';
import { createDisplay } from '../../../practice-shop/counter/display/display.ts';
import { type Ports, systemPorts } from '../ports.ts';
import { SETTINGS_NOT_SAVED } from '../records.ts';
import { createTestDevices, portsWithoutDriver, waitUntil } from '../test-devices.ts';
import { formatAmount, toCP866 } from './protocol.ts';

const enabledDisplay = { customer_display_enabled: true, customer_display_port: 'COM2' };
const toHex = (bytes: Iterable<number>) => Buffer.from([...bytes]).toString('hex');

// 1234567 becomes "1234567.00", which has ten characters, so the cut to eight leaves "1234567."
// with its point. Values without a number give eight spaces, which blank the display.
test.each([
  [null, '        '],
  [Number.NaN, '        '],
  [0, '    0.00'],
  [-999.99, ' -999.99'],
  [1234567, '1234567.'],
  ['ABCDEFGHIJ', 'ABCDEFGH'],
])('the display shows %s as "%s"', (value, text) => expect(formatAmount(value)).toBe(text));

// The last two bytes, 3f 3f, are the question marks for the Kazakh letter and for the escape
// character. A real 1b would begin a command, as it does in `CODE_TABLE_7`.
test('Russian letters are sent in code page 866, and unknown characters become question marks', () => {
  expect(toHex(toCP866('Итого 5ЁёӘ\x1b'))).toBe('88e2aea3ae2035f0f13f3f');
});

test('a display that is switched off never loads the serial module', async () => {
  const load = vi.fn(portsWithoutDriver.load);
  const { devices, ask } = createTestDevices({}, { ...portsWithoutDriver, load });
  await devices.open();
  expect(await ask['customer-display:show-amount'](5)).toEqual({ ok: false, skipped: true });
  expect(load).not.toHaveBeenCalled();
});

// The blank port is ignored, so the saved port stays. The settings are saved before the serial
// module is checked, which is why the display counts as enabled although the answer is an error.
test('without the serial module the settings are saved, and the answer is an error', async () => {
  const { ask, config } = createTestDevices({}, portsWithoutDriver);
  const missingDriver = { ok: false, load_error: 'no such module' };
  expect(await ask['customer-display:save-config']({ enabled: true, port: ' ' })).toMatchObject(
    missingDriver,
  );
  expect(await ask['customer-display:test']({})).toMatchObject(missingDriver);
  expect(config.load().customer_display_enabled).toBe(true);
});

test('a failed write is reported, and the next write initialises the display again', async () => {
  const write = vi.fn().mockRejectedValue(new Error('stuck'));
  const ports: Ports = {
    ...portsWithoutDriver,
    // Null means that the serial module was loaded, so the driver goes on to open the fake port.
    load: async () => null,
    open: async () => ({ write, close: async () => {} }),
  };
  const { ask } = createTestDevices(enabledDisplay, ports);
  // `devices.open` was not called: the test request opens the port itself. The failed writes leave
  // the connection open, so the next request reports "stuck" again and is not skipped.
  expect(await ask['customer-display:test']({})).toEqual({ ok: false, error: 'stuck' });
  expect(await ask['customer-display:clear']()).toEqual({ ok: false, error: 'stuck' });
  write.mockResolvedValue(undefined);
  expect(await ask['customer-display:clear']()).toBeUndefined();
  // The initialisation 1f2301 1b7407 comes again before the clearing 0c18, because no earlier
  // write had succeeded.
  expect(toHex(write.mock.lastCall![0])).toBe('1f23011b74070c18');
});

describe.runIf(hasCables)('on a cable', () => {
  // The practice display is connected before the till opens its devices, so that it hears the
  // initialisation, too.
  async function startTillWithDisplay() {
    const till = createTestDevices(enabledDisplay);
    const display = createDisplay(till.sockets);
    onTestFinished(display.close);
    await till.devices.open();
    return { ...till, display };
  }

  test('the display is initialised once, gets each amount complete, and is cleared and closed at the end', async () => {
    const { ask, display, devices } = await startTillWithDisplay();
    // Applying unchanged settings must keep the open port. Reopening it would send the
    // initialisation a second time, and the comparison of all bytes below would fail.
    await ask['customer-display:save-config']({});
    await Promise.all([ask['customer-display:show-amount'](12345), ask['customer-display:show-amount'](7)]);
    await devices.close();
    const amounts = `0c18${toHex(Buffer.from('12345.00'))}0c18${toHex(Buffer.from('    7.00'))}`;
    await waitUntil(() => expect(toHex(display.heard)).toBe(`1f23011b74070c18${amounts}0c18`));
    // Opening COM2 again succeeds only if `devices.close` has really freed it.
    await (await systemPorts.open('COM2', 2400)).close();
  });

  test('a display without its cable is skipped, and works on another port after this port was chosen', async () => {
    const { ask, display } = await startTillWithDisplay();
    display.plugInto('COM5');
    await waitUntil(async () =>
      expect(await ask['customer-display:status']()).toMatchObject({ is_open: false }),
    );
    // The display is still switched on, but the driver does not reopen a lost port by itself, so
    // the request is skipped.
    expect(await ask['customer-display:clear']()).toEqual({ ok: false, skipped: true });
    expect((await ask['customer-display:test']({})).error).toMatch(/^COM2 в системе нет\. .*«Найти дисплей»/);
    expect(await ask['customer-display:save-config']({ port: 'COM5' })).toEqual({
      ok: true,
      enabled: true,
      port: 'COM5',
    });
    await ask['customer-display:show-amount'](480);
    await waitUntil(() => expect(display.shows()).toBe('480.00'));
  });

  test('the error tells that another program uses the port', async () => {
    const { ask, devices } = await startTillWithDisplay();
    // The till must free COM2 first, otherwise the other program could not open it.
    await devices.close();
    const other = await systemPorts.open('COM2', 9600);
    expect((await ask['customer-display:test']({})).error).toMatch(/^COM2 занят другой программой/);
    await other.close();
    expect(await ask['customer-display:test']({})).toEqual({ ok: true, shown: '12345.00' });
  });

  test('settings that could not be written to the disk are not reported as saved', async () => {
    const { ask, config } = await startTillWithDisplay();
    config.save = () => false;
    const answer = await ask['customer-display:save-config']({ enabled: false });
    // The answer carries the settings that are still in force, not the ones that were asked for.
    expect(answer).toEqual({ ok: false, error: SETTINGS_NOT_SAVED, enabled: true, port: 'COM2' });
  });
});
