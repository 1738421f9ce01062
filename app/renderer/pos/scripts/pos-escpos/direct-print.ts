/**
 * Direct printing: the till sends bytes to the printer without the driver. Every paper is offered here first.
 * If it can't be printed directly, the driver prints it, but only if no second copy can come out.
 */

import { mayHavePrinted } from '../../../../printing/escpos/may-have-printed.ts';
import type { PrintDocRequest, RawSendResult } from '../../../../printing/escpos/records.ts';
import { type PaperLine, withoutRoles } from '../../../../receipts/blocks.ts';
import { errorText } from '../../../../records/result.ts';
import { escposBytesToBase64 } from '../../lib/base64.ts';
import type { DrawerOpts } from '../../lib/papers.ts';
import { trackEvent } from '../../lib/track-event.ts';
import { showToast } from '../pos-core/index.ts';
import { showPrintError, trackRunningPrint } from '../pos-print/index.ts';
import { escposDrawerWanted, escposEnabled, escposPrintOpts, escposRasterEnabled } from './print-options.ts';
import { escposBuildRasterBytes } from './raster/build-bytes.ts';

type BuildLines = () => PaperLine[];
type PrintPage = (() => void) | undefined;

export const escposCanFallback = (error?: unknown): boolean => !mayHavePrinted(error);

/**
 * Reads why printing has failed. After the first byte was sent, the paper is not printed again, because the
 * customer could get two receipts. The cashier can print a missing one from the history.
 */
function readFailure(answer: RawSendResult | undefined) {
  const error = answer?.error || 'неизвестная ошибка';
  return { error, mayRepeat: !answer?.written && escposCanFallback(error) };
}

function printPageOrShowError(kind: 'Прямая' | 'Чёткая', error: string, printPage: PrintPage): void {
  if (printPage) showToast(`${kind} печать не прошла — печатаю обычным способом`, 'error');
  else showPrintError(error);
  printPage?.();
}

/**
 * Returns false if the caller must print its page now. After true, this function calls `printPage` itself if
 * direct printing fails and the paper may be printed again.
 */
export function escposHandled(
  buildLines: BuildLines,
  printPage?: PrintPage,
  extraOptions?: DrawerOpts,
): boolean {
  if (escposRasterEnabled()) return _escposRasterHandled(buildLines, printPage, extraOptions);
  return escposEnabled() && startTextPrint(buildLines, printPage, extraOptions);
}

function startTextPrint(buildLines: BuildLines, printPage: PrintPage, extraOptions?: DrawerOpts): boolean {
  let request: PrintDocRequest;
  try {
    request = {
      doc: withoutRoles(buildLines()),
      ...escposPrintOpts(extraOptions),
      drawer: escposDrawerWanted(extraOptions),
    };
  } catch (error) {
    console.error('ESC/POS: чек не собрался, печатаем прежним способом', error);
    return false;
  }
  function handleAnswer(answer: RawSendResult): void {
    if (answer?.success) return;
    const { error, mayRepeat } = readFailure(answer);
    console.error('ESC/POS печать не прошла:', error);
    printPageOrShowError('Прямая', error, mayRepeat ? printPage : undefined);
  }
  try {
    const print = window.DesktopBridge!.escpos!.printDoc!(request).then(handleAnswer, (error) => {
      console.error('ESC/POS печать упала:', error);
      printPage?.();
    });
    trackRunningPrint(print);
    return true;
  } catch (error) {
    console.error('ESC/POS: вызов печати не прошёл, печатаем прежним способом', error);
    return false;
  }
}

export function _escposRasterHandled(
  buildLines: BuildLines,
  printPage?: PrintPage,
  extraOptions?: DrawerOpts,
): boolean {
  try {
    trackRunningPrint(printRaster(buildLines(), escposPrintOpts(extraOptions), printPage, extraOptions));
    return true;
  } catch (error) {
    console.error('Печать картинкой: чек не собрался, печатаем прежним способом', error);
    return false;
  }
}

async function printRaster(
  lines: PaperLine[],
  options: PrintDocRequest,
  printPage: PrintPage,
  extraOptions?: DrawerOpts,
) {
  // Ignore the font in the settings: it is for text in the printer's own font. A picture has small letters
  // only if the fiscal operator's receipt asks for them.
  const drawingOptions = { ...options, font: extraOptions?.font, drawer: escposDrawerWanted(extraOptions) };
  const answer = await escposBuildRasterBytes(lines, drawingOptions)
    .then(({ bytes }) =>
      window.DesktopBridge!.escpos!.raw!({ ...options, base64: escposBytesToBase64(bytes) }),
    )
    .catch((error) => ({ success: false, error: errorText(error) }));
  if (answer?.success) return;
  const { error, mayRepeat } = readFailure(answer);
  console.error('Печать картинкой не прошла:', error);
  _rsTrackFail(error, mayRepeat);
  printPageOrShowError('Чёткая', error, mayRepeat ? printPage : undefined);
}

export function _rsTrackFail(error: unknown, wentToDriver: boolean): void {
  trackEvent('pos.print.raster_fail', {
    reason: errorText(error).slice(0, 120),
    fallback: wentToDriver ? 1 : 0,
    printer: (window.printerSettings?.printer_name ?? '').slice(0, 40),
  });
}
