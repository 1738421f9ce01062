/*
 * Tests the check of the printer settings and the two requests that read and save them. The
 * settings live in the host's configuration, and the online page must adopt them before the
 * offline page may change them. A spy on `config.save` shows when something is really written.
 */
import { expect, test, vi } from 'vitest';
import { createTestHost } from '../../test-host.ts';
import { addEscposSettingsRequests, sanitizeData } from './escpos-store.ts';

const numberedFields = (count: number) =>
  Object.fromEntries(Array.from({ length: count }, (_, at) => [`f${at}`, 1]));

// A row without an error must be accepted. The first row has 23 fields and passes, while 21
// unknown fields are refused, so the known fields don't count towards the limit of 20. `toString`
// must be treated as an unknown field, although every object inherits that name.
test.each<[unknown, string | undefined]>([
  [
    { baudRate: 921600, codepage: null, autoRaster: { at: '2026-12-21', from: 0 }, ...numberedFields(20) },
    undefined,
  ],
  [{ toString: 'a newer field', codepages: { '': 0 } }, undefined],
  [[], 'not_object'],
  [{ big: 1n }, 'not_json'],
  [{ _mark: 'x'.repeat(8192) }, 'too_big'],
  [numberedFields(21), 'too_many_fields'],
  [{ newer: [] }, 'bad_newer'],
  [{ port: 65536, font: 2 }, 'bad_port'],
  [{ baudRate: 1199 }, 'bad_baudRate'],
  [{ font: '1' }, 'bad_font'],
  [{ cut: 1 }, 'bad_cut'],
  [{ codepages: numberedFields(33) }, 'bad_codepages'],
  [{ codepages: { a: 256 } }, 'bad_codepages'],
  [{ autoRaster: { at: '2026-12-21T' } }, 'bad_autoRaster'],
])('settings are accepted, or refused with a reason: case %#', (data, error) => {
  expect(sanitizeData(data)).toEqual(error ? { ok: false, error } : { ok: true, data });
});

function setUpSettings(escpos_settings?: never) {
  const { host, handlers } = createTestHost({ settings: { escpos_settings } });
  addEscposSettingsRequests(host);
  const configSave = vi.spyOn(host.config, 'save');
  return { get: handlers['print:escpos-get'], save: handlers['print:escpos-save'], configSave };
}

test('until the online page sends its settings, the offline page can only leave one copy', async () => {
  // A stored value that is not a record counts as no settings at all.
  const { get, save } = setUpSettings('broken' as never);
  expect(await get()).toBeNull();
  expect(await save({ data: {} })).toEqual({ ok: false, error: 'bad_origin', record: null });
  const offline = {
    origin: 'offline',
    adopt: true,
    data: { font: 1 },
    flags: { auto_raster: false },
  } as const;
  expect(await save(offline)).toMatchObject({ error: 'not_adopted' });
  expect(await save({ ...offline, offline_seen: { port: 0 } })).toMatchObject({
    ok: true,
    skipped: 'not_adopted',
  });
  expect(await save({ origin: 'offline', offline_seen: { font: 1 } })).toMatchObject({ changed: false });
  // The first copy was invalid, and only that fact is kept. The later valid copy does not replace
  // it.
  expect(await get()).toEqual({ offline_seen: { invalid: true }, offline_seen_at: expect.any(String) });

  await save({ origin: 'online', adopt: true, data: { _cfgHash: 'a' } });
  const adopted = await get();
  // `_cfgHash` is not stored, and data with nothing else in it counts as empty.
  expect(adopted).toMatchObject({ data: {}, adopted_from: 'online-empty', updated_by: 'online' });
  // The same request was refused before the adoption. Now it replaces the data, while the adoption
  // details stay.
  await save(offline);
  expect(await get()).toEqual({
    ...adopted,
    data: { font: 1 },
    updated_by: 'offline',
    updated_at: expect.any(String),
  });
});

test('unchanged and refused settings are not written, and a failed write is reported', async () => {
  const { save, configSave } = setUpSettings();
  const online = { origin: 'online', flags: { auto_raster: true } } as const;
  const { record } = await save({ ...online, adopt: true, data: { font: 1, cut: true } });
  // The same fields in another order are not a change.
  expect(await save({ ...online, data: { cut: true, font: 1 } })).toEqual({
    ok: true,
    changed: false,
    record,
  });
  const refused = await save({ ...online, flags: { auto_raster: false }, data: { font: 5 } });
  // One bad field refuses the whole request, so the new flag is not saved either.
  expect(refused).toEqual({ ok: false, error: 'bad_font', record });
  expect(configSave).toHaveBeenCalledOnce();
  configSave.mockReturnValue(false);
  // After a failed write the answer still holds the last saved record.
  expect(await save({ ...online, data: {} })).toEqual({ ok: false, error: 'save_failed', record });
});
