/**
 * In each window the test types like a person and like a scanner, in three keyboard layouts, and sends a code
 * through the serial port. Each digit must arrive in the right place.
 */
import type { CDPSession } from 'playwright-core';
import { beforeAll, describe, expect, test } from 'vitest';
import type { Till } from './till.ts';
import { useTills } from './use-tills.ts';
import { type WindowCase, windowCases } from './window-cases.ts';

/** What the keys 0 to 9 and Q type in each layout. */
const layouts = { English: '0123456789q', Russian: '0123456789й', Kazakh: 'қ"әіңғ,.үұй' };
/** A person wants to type 25, but also presses three wrong keys and corrects two wrong digits. */
const HAND_KEYS = [...'q27<*9<q5', 'Shift'];
const QUICK_CODE = '4870004110251';
/** Typed as slowly as a person types. Only its length shows that it is a scan. */
const SLOW_CODE = '46002235';
const CABLE_CODE = '96385074';

const line = { product_id: 1, name: 'Чай', barcode: '1', price: 100, quantity: 1, unit: 'шт.' };
const shift = { id: 1, opened_at: '2026-12-17T09:00:00', opened_hours_ago: 100, expected_cash: 1000 };

const tills = useTills();
let till: Till;
let keyboard: CDPSession;

/** Without a pause all keys are sent together, because waiting after each key would make the test slow. */
async function typeKeys(keys: Iterable<string>, layout: string, pause = 0): Promise<void> {
  const sent: Promise<unknown>[] = [];
  for (const own of keys) {
    const place = '0123456789q'.indexOf(own);
    const key = layout[place] ?? (own === '<' ? 'Backspace' : own);
    const code = place < 0 ? undefined : own === 'q' ? 'KeyQ' : `Digit${own}`;
    const text = key === 'Enter' ? '\r' : key.length === 1 ? key : undefined;
    const windowsVirtualKeyCode = { Backspace: 8, Enter: 13 }[key];
    sent.push(
      keyboard.send('Input.dispatchKeyEvent', { type: 'keyDown', key, code, text, windowsVirtualKeyCode }),
    );
    if (pause) await Promise.all(sent).then(() => till.pass(pause));
  }
  await Promise.all(sent);
}

/** What the page has done with the keys so far. */
function typingOutcome({
  typedInto,
}: WindowCase): Promise<{ field: string | null; searched: string; codes: string[] }> {
  return till.run(`({
    field: ${typedInto?.startsWith('#') ? `document.querySelector('${typedInto}').value` : null},
    searched: searchInput.value,
    codes: calls.filter(([name]) => name === 'getProductByBarcodeOffline').map(([, [code]]) => code),
  })`);
}

async function checkWindow(row: WindowCase, layout: string): Promise<void> {
  const { id, open = `${id}.classList.add('show')`, typedInto, scan, cableScan } = row;
  await till.run(`(async () => {
    for (const left of document.querySelectorAll('.modal-overlay.show')) left.classList.remove('show');
    cart = [${JSON.stringify(line)}]; renderCart(); clearProductSearch(); calls.length = 0;
    ${open}
  })()`);
  const windows = await till.openWindows();
  expect(windows).toContain(id);
  const isTabFree = await till.run(`document.elementFromPoint(30, 20).matches('#salesTab')`);
  expect(isTabFree).toBe(row.leavesTabsFree ?? false);

  // The pause after the first wrong key gives the page time to move the cursor to the search. The digits must
  // still arrive in the right place.
  await typeKeys(HAND_KEYS.slice(0, 1), layout, 400);
  await typeKeys(HAND_KEYS.slice(1), layout, 120);
  await till.pass(500);
  const typed = row.acceptsText ? expect.stringMatching(/^.{5}$/) : '25';
  const field = typedInto?.startsWith('#') ? typed : null;
  const searched = typedInto ? '' : expect.stringMatching(/./);
  expect(await typingOutcome(row)).toEqual({ field, searched, codes: [] });

  await typeKeys([...QUICK_CODE, 'Enter'], layout);
  await till.pass(1000);
  await typeKeys([...SLOW_CODE, 'Enter'], layout, 120);
  await till.pass(1000);
  await till.push('scanner:code', { code: CABLE_CODE });
  await till.pass(1000);
  const byCable = scan && !cableScan ? [] : [CABLE_CODE];
  expect(await typingOutcome(row)).toEqual({
    field: scan === 'captured' || row.acceptsText ? expect.anything() : field,
    searched: '',
    codes: [...(scan ? [] : [QUICK_CODE, SLOW_CODE]), ...byCable],
  });
  // The scanner's Enter has not confirmed anything.
  expect(await till.openWindows()).toEqual(row.leadsTo ? [row.leadsTo] : windows);

  if (byCable.length > 0) {
    await till.run('focusWeightRowAndAskWeight(0)');
    expect((await till.openWindows()).at(-1)).toBe(row.mayCoverWeight ? id : 'qtyModal');
    await till.run('closeQtyModal()');
  }

  await till.press('Escape');
  expect(await till.openWindows()).toEqual(row.ignoresEscape ? windows : []);
  expect(till.errors).toEqual([]);
}

describe.each(['online', 'offline'] as const)('the %s page', (edition) => {
  beforeAll(async () => {
    till = await tills.open(edition, {
      server: { '/api/shift/current': { body: { shift } } },
      data: { storeSettings: { pos_allow_discount: true, pos_allow_price_edit: true } },
    });
    keyboard = await till.page.context().newCDPSession(till.page);
    if (edition === 'online') await till.page.locator('#staleShiftModal').waitFor();
    // In this mode the page looks up each code through the host, where the test can see it.
    await till.run('localSearchMode = true');
  });

  const rows = windowCases.filter(({ offline }) => (edition === 'offline') === Boolean(offline));
  test.each(rows.map((row) => [`${row.id} ${row.step ?? ''}`, row] as const))(
    'typed keys and scans arrive in the right place: %s',
    async (_, row) => {
      for (const layout of Object.values(layouts)) await checkWindow(row, layout);
    },
  );

  test('has no window that is missing in window-cases.ts', async () => {
    const ids = await till.run<string[]>(
      `[...document.querySelectorAll('.modal-overlay')].map(({ id }) => id)`,
    );
    expect(ids.filter((id) => !windowCases.some((row) => row.id === id))).toEqual([]);
  });
});
