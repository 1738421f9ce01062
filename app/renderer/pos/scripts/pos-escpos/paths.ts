/** Every paper is offered here first. It comes out once: past the driver, or else through it. */
import type { PrintDocRequest, RawSendResult } from '../../../../printing/escpos/records.ts';
import { beganToWrite } from '../../../../printing/escpos/second-try.ts';
import { type Line, plain } from '../../../../receipts/blocks.ts';
import { errorText } from '../../../../records/result.ts';
import { escposBytesToBase64 } from '../../lib/base64.ts';
import type { DrawerOpts } from '../../lib/papers.ts';
import { track } from '../../lib/track.ts';
import { showToast } from '../pos-core/index.ts';
import { sayNotPrinted } from '../pos-print/index.ts';
import { escposDrawerWanted, escposEnabled, escposPrintOpts, escposRasterEnabled } from './modes.ts';
import { escposBuildRasterBytes } from './raster/build.ts';

/**
 * A function and not a finished list, so nothing is built when both modes are off, and an error
 * while building is caught before anything is sent.
 */
type Build = () => Line[];
type Fallback = (() => void) | undefined;

export const escposCanFallback = (error?: unknown): boolean => !beganToWrite(error);

/** After the first byte a second print could hand the customer two receipts; the history reprints a missing one. */
function failureOf(answer: RawSendResult | undefined) {
  const error = answer?.error || 'неизвестная ошибка';
  // Both signs must be clear: a set `written` forbids the second print whatever the error says,
  // and without it the error text decides. A missing answer is judged by the default text above.
  return { error, mayRepeat: !answer?.written && escposCanFallback(error) };
}

function tell(kind: 'Прямая' | 'Чёткая', error: string, printPage: Fallback): void {
  // `printPage` is undefined both when the caller gave none and when a repeat is forbidden. In
  // either case no other print follows, so the cashier gets the error instead of the toast.
  if (printPage) showToast(`${kind} печать не прошла — печатаю обычным способом`, 'error');
  else sayNotPrinted(error);
  printPage?.();
}

/** False when the caller has to print its page now. After true, `printPage` is called if that becomes necessary. */
export function escposHandled(build: Build, printPage?: Fallback, extra?: DrawerOpts): boolean {
  // The picture mode is asked first, so it wins if both modes are on.
  if (escposRasterEnabled()) return _escposRasterHandled(build, printPage, extra);
  return escposEnabled() && textHandled(build, printPage, extra);
}

function textHandled(build: Build, printPage: Fallback, extra?: DrawerOpts): boolean {
  let request: PrintDocRequest;
  try {
    // `drawer` must come after the spread, because the options already contain `drawer: false`.
    request = { doc: plain(build()), ...escposPrintOpts(extra), drawer: escposDrawerWanted(extra) };
  } catch (error) {
    console.error('ESC/POS: чек не собрался, печатаем прежним способом', error);
    // Nothing has been sent yet, so the caller can print its page without risking a second copy.
    return false;
  }
  function answered(answer: RawSendResult): void {
    if (answer?.success) return;
    const { error, mayRepeat } = failureOf(answer);
    console.error('ESC/POS печать не прошла:', error);
    tell('Прямая', error, mayRepeat ? printPage : undefined);
  }
  try {
    // The rejection handler is the second argument of `then`, not a `catch` after it. An exception
    // inside `answered` therefore can't reach it and call `printPage` twice.
    window.DesktopBridge!.escpos!.printDoc!(request).then(answered, (error) => {
      console.error('ESC/POS печать упала:', error);
      printPage?.();
    });
    return true;
  } catch (error) {
    console.error('ESC/POS: вызов печати не прошёл, печатаем прежним способом', error);
    // Only an exception thrown by the call itself lands here. `printPage` has not run, and false
    // leaves the printing to the caller.
    return false;
  }
}

export function _escposRasterHandled(build: Build, printPage?: Fallback, extra?: DrawerOpts): boolean {
  try {
    // `build()` and the options are evaluated before `printRaster` starts, so their exceptions
    // reach the `catch` below and give false. Later failures stay inside the promise, after true
    // was returned.
    void printRaster(build(), escposPrintOpts(extra), printPage, extra);
    return true;
  } catch (error) {
    console.error('Печать картинкой: чек не собрался, печатаем прежним способом', error);
    return false;
  }
}

async function printRaster(lines: Line[], options: PrintDocRequest, printPage: Fallback, extra?: DrawerOpts) {
  // Only the operator's receipt asks for the small letters; the window's font is the printer's own.
  const drawing = { ...options, font: extra?.font, drawer: escposDrawerWanted(extra) };
  // The `catch` covers both drawing and sending, and gives a failure the shape of a printer's
  // answer. It carries no `written`, so `failureOf` decides by the error text.
  const answer = await escposBuildRasterBytes(lines, drawing)
    .then(({ bytes }) =>
      window.DesktopBridge!.escpos!.raw!({ ...options, base64: escposBytesToBase64(bytes) }),
    )
    .catch((error) => ({ success: false, error: errorText(error) }));
  if (answer?.success) return;
  const { error, mayRepeat } = failureOf(answer);
  console.error('Печать картинкой не прошла:', error);
  _rsTrackFail(error, mayRepeat);
  tell('Чёткая', error, mayRepeat ? printPage : undefined);
}

export function _rsTrackFail(error: unknown, wentToDriver: boolean): void {
  // The error text is cut to 120 characters and the printer's name to 40. The name is empty if no
  // printer settings are loaded.
  track('pos.print.raster_fail', {
    reason: errorText(error).slice(0, 120),
    fallback: wentToDriver ? 1 : 0,
    printer: (window.printerSettings?.printer_name ?? '').slice(0, 40),
  });
}
