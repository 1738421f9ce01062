/*
 * Checks how a patch changes the stored print settings, first in `mergePrintSettings` alone and
 * then through the two requests on a test host, where the result must also reach the saved
 * configuration.
 */
import { expect, test } from 'vitest';
import { createTestHost } from '../test-host.ts';
import { mergePrintSettings } from './print-settings.ts';
import { addPrintSettingsRequests } from './printing.ts';

/**
 * `of_later_version` is a key that the merge doesn't know and must keep. `right_padding` is
 * missing, so a bad value must not add it.
 */
const storedSettings = {
  printer_name: 'XP-80',
  paper_width: 80,
  auto_print: false,
  left_padding: 4,
  of_later_version: 1,
};

// '58mm' is read as 58, but 57.9 as 57, which is no known width. An empty padding counts as 0,
// while `null` is ignored.
test.each([
  [{ printer_name: '  XP-58 ' }, { printer_name: 'XP-58' }],
  [{ printer_name: ` ${'я'.repeat(200)}` }, { printer_name: 'я'.repeat(120) }],
  [
    { printer_name: '  ', paper_width: '58mm' },
    { printer_name: '', paper_width: 58 },
  ],
  [
    { left_padding: -3, right_padding: 45 },
    { left_padding: 0, right_padding: 30 },
  ],
  [
    { left_padding: 2.5, right_padding: '7', auto_print: true },
    { left_padding: 3, right_padding: 7, auto_print: true },
  ],
  [{ left_padding: '' }, { left_padding: 0 }],
  [{ printer_name: 5, paper_width: 57.9, auto_print: 'true', left_padding: null, right_padding: 'abc' }, {}],
  [{ adopted_at: '2020-01-01', token: 'x' }, {}],
  ['paper_width', {}],
])('saving %j changes only %j', (patch, changed) => {
  // The strict comparison also fails on a key that was added with the value undefined.
  expect(mergePrintSettings(storedSettings, patch)).toStrictEqual({ ...storedSettings, ...changed });
});

test('a till has no print settings before the first save, and `adopted_at` is set only once', async () => {
  const { host, handlers } = createTestHost({ settings: { token: 'kept' } });
  addPrintSettingsRequests(host);
  expect(await handlers['print:get-config']()).toBeNull();
  expect(await handlers['print:save-config']({ paper_width: 58 })).toEqual({ paper_width: 58 });

  const adopted = await handlers['print:save-config']({ adopted: true });
  expect(adopted).toEqual({ paper_width: 58, adopted_at: expect.stringMatching(/^\d{4}-.*\.\d{3}Z$/) });
  // If the time were set again, it would be in 1970.
  expect(mergePrintSettings(adopted, { adopted: true }, new Date(0))).toEqual(adopted);
  expect(host.config.load()).toMatchObject({ token: 'kept', print_settings: adopted });
});
