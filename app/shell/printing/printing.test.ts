/*
 * Runs the print flow of `createShellPrinting` against a fake page and a fake print system, so no
 * browser or printer is needed. `setUpShellPrinting` hands out the mocks, and the tests count
 * their calls to see when a page is reused, closed or replaced. Every opened page shares one
 * `draw` and one `close` mock, so those counts cover all pages together.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { TAPE_DPI } from '../../printing/picture.ts';
import type { HiddenPage } from './hidden-page.ts';
import { createShellPrinting } from './printing.ts';

afterEach(() => vi.useRealTimers());

const job = { html: 'Чек', printer: '', paperWidth: 58, copies: 1 };
const drawn = { title: '', picture: { width: 8, height: 1, rows: Uint8Array.of(1), dpi: TAPE_DPI } };

function setUpShellPrinting(dpi = 203) {
  // Echoes the requested dpi, because `printDocument` draws again when the picture's dpi differs
  // from the printer's.
  const draw = vi.fn<HiddenPage['draw']>(async (_html, _width, dpi) => ({
    ...drawn,
    picture: { ...drawn.picture, dpi },
  }));
  const close = vi.fn();
  const openPage = vi.fn(async () => ({ draw, close }));
  const printPicture = vi.fn(async () => {});
  const system = { listPrinters: async () => [], resolution: async () => dpi, printPicture };
  return { ...createShellPrinting(openPage, async () => system), draw, close, openPage, printPicture };
}

test('a print that does not end fails after a minute, and is not printed later', async () => {
  vi.useFakeTimers();
  const { printDocument, draw, close, printPicture } = setUpShellPrinting();
  const late = Promise.withResolvers<typeof drawn>();
  draw.mockReturnValueOnce(late.promise);
  const failure = printDocument(job).catch((error) => error.message);
  await vi.advanceTimersByTimeAsync(59_999);
  expect(close).not.toHaveBeenCalled();
  // The hanging print still holds its page, so this one opens another and finishes. It accounts
  // for the single `printPicture` call expected below.
  await printDocument(job);

  await vi.advanceTimersByTimeAsync(1);
  expect(await failure).toBe('Печать не завершилась за минуту');
  expect(close).toHaveBeenCalled();
  late.resolve(drawn);
  await vi.runAllTimersAsync();
  expect(printPicture).toHaveBeenCalledTimes(1);
});

test('a printer gets pictures in its own resolution, and the second print is drawn only once', async () => {
  const { printDocument, draw, printPicture } = setUpShellPrinting(180);
  await printDocument(job);
  await printDocument(job);
  // The first print starts at TAPE_DPI, learns 180 and draws again; the second starts at 180.
  expect(draw.mock.calls.map(([, , dpi]) => dpi)).toEqual([TAPE_DPI, 180, 180]);
  expect(printPicture.mock.calls).toMatchObject([1, 2].map(() => [{ picture: { dpi: 180 } }, {}]));
});

test('one page draws print after print, and if it has crashed, a new page draws the receipt', async () => {
  const { printDocument, draw, openPage, printPicture } = setUpShellPrinting();
  await printDocument(job);
  await printDocument(job);
  expect(openPage).toHaveBeenCalledTimes(1);
  draw.mockRejectedValueOnce(new Error('Страница печати закрылась'));
  await printDocument(job);
  expect([openPage.mock.calls.length, printPicture.mock.calls.length]).toEqual([2, 3]);

  // Now the new page fails too. Its print count is 0, so the error is thrown instead of retried.
  draw.mockRejectedValue(new Error('Документ не нарисован'));
  await expect(printDocument(job)).rejects.toThrow('Документ не нарисован');
});
