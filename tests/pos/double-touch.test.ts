/** The second half of a double touch, by a finger: no window takes it that the first half has opened. */
import type { CDPSession } from 'playwright-core';
import { beforeAll, describe, expect, test } from 'vitest';
import type { Till } from './till.ts';
import { useTills } from './use-tills.ts';
import { windowCases } from './window-cases.ts';

const line = { product_id: 1, name: 'Чай', barcode: '1', price: 100, quantity: 1, unit: 'шт.' };
const shift = { id: 1, opened_at: '2026-12-21T09:00:00', opened_hours_ago: 100, expected_cash: 1000 };

const tills = useTills();
let till: Till;
let finger: CDPSession;

async function touch({ x, y }: { x: number; y: number }): Promise<void> {
  await finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x, y }] });
  await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  // The browser makes its click only now.
  await till.page.waitForTimeout(20);
}

/** Notes which keys of windows a click reaches, and keeps them from doing anything. */
const noteHits = `window.hits = [];
  document.documentElement.addEventListener('click', (click) => {
    if (!click.target.closest('.modal-overlay')) return;
    hits.push(click.target.closest('button')?.textContent.trim());
    click.stopPropagation();
    click.preventDefault();
  }, { capture: true })`;

const clean = `for (const left of document.querySelectorAll('.modal-overlay.show')) left.classList.remove('show');
  document.getElementById('opener')?.remove();
  cart = [${JSON.stringify(line)}]; renderCart(); hits.length = 0`;

/** The key that harms most: the red one, else the last. */
const worstKey = `(() => {
  const upper = [...document.querySelectorAll('.modal-overlay.show')].at(-1);
  const keys = [...upper.querySelectorAll('button:enabled')].filter((key) => {
    const { x, y, width, height } = key.getBoundingClientRect();
    return width > 0 && key.contains(document.elementFromPoint(x + width / 2, y + height / 2));
  });
  const key = keys.find((own) => own.matches('.btn-danger')) ?? keys.at(-1);
  const { x, y, width, height } = key?.getBoundingClientRect() ?? {};
  return key && { x: x + width / 2, y: y + height / 2 };
})()`;

describe.each([
  { width: 1024, height: 768 },
  { width: 1920, height: 1080 },
])('at $width × $height', (size) => {
  beforeAll(async () => {
    till = await tills.open('online', { size, server: { '/api/shift/current': { body: { shift } } } });
    finger = await till.page.context().newCDPSession(till.page);
    await till.page.locator('#staleShiftModal').waitFor();
    await till.run(noteHits);
  });

  const rows = windowCases.filter(({ offline }) => !offline);
  test.each(rows.map((row) => [`${row.id} ${row.step ?? ''}`, row] as const))('%s', async (_, row) => {
    const open = row.open ?? `${row.id}.classList.add('show')`;
    await till.run(`(async () => { ${clean}; ${open} })()`);
    const key = await till.run<{ x: number; y: number } | null>(worstKey);
    if (!key) return;
    // The key that opens it lies just there.
    await till.run(`(() => { ${clean};
      const opener = Object.assign(document.createElement('button'), { id: 'opener' });
      opener.style = 'position: fixed; z-index: 1; width: 20px; height: 20px; left: ${key.x - 10}px; top: ${key.y - 10}px';
      opener.onclick = () => { window.opened = (async () => { ${open} })() };
      document.body.append(opener);
    })()`);
    // With a key between them two touches are none that belong together.
    await till.press('Shift');
    await touch(key);
    await till.run('opened');
    expect(await till.openWindows()).toContain(row.id);
    await touch(key);
    expect(await till.run('hits')).toEqual([]);
    await till.pass(1000);
    await till.page.mouse.click(key.x, key.y);
    expect(await till.run('hits')).toHaveLength(1);
  });
});
