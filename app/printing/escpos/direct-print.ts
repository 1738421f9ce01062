/** The bridge requests for direct printing: the till sends bytes to the printer without its driver. */
import type { Host } from '../../host.ts';
import { errorText } from '../../records/result.ts';
import type { WatchQueue } from '../queue-watch.ts';
import type { PrintKind } from '../records.ts';
import { buildCodepageDump } from './codepage-sheets.ts';
import type { EscposSheet } from './doc.ts';
import { buildProbeSheet } from './probe-sheet.ts';
import type { RawPrint } from './raw-print.ts';
import type { DirectRequest, RawSendResult } from './records.ts';
import { renderDoc } from './render.ts';

type SheetRequest = DirectRequest<{ paperWidth?: unknown }>;

/**
 * Registers the handlers. Those that print a sheet build its bytes and pass them through
 * `_escposSend` and `sendAndWatch` to the raw sender. A failure that the sender returns is
 * reported in `_escposSend`, and one that is thrown ends in `catchFailure`, so no failure is
 * reported twice.
 */
export function addDirectPrintRequests(
  host: Pick<Host, 'handle' | 'telemetry' | 'time'>,
  raw: RawPrint,
  watchQueue: WatchQueue,
): void {
  function reportFailure(
    kind: PrintKind,
    request: SheetRequest | undefined,
    error = '',
    paper: unknown = null,
  ): void {
    // Long texts are cut, the reason to 120 characters and the printer to 60. Without a printer
    // name the port stands in for it.
    host.telemetry.trackDebugEvent('pos.print.result', {
      kind,
      success: false,
      reason: error.slice(0, 120),
      ms: 0,
      slow: false,
      focus_lost: false,
      printer: String(request?.printerName || request?.port || '').slice(0, 60),
      paper,
    });
  }

  async function sendAndWatch(bytes: Uint8Array, request: SheetRequest, kind: PrintKind) {
    const answer = await raw.send(bytes, request);
    // Only a job in the print queue can be watched. The watch is not awaited, so the page gets its
    // answer at once.
    if (answer.success && answer.transport === 'spooler')
      void watchQueue(kind, request.printerName ?? '', answer.job, 0);
    return answer;
  }

  async function _escposSend({ buffer, missing }: EscposSheet, request: SheetRequest, kind: PrintKind) {
    const answer = await sendAndWatch(buffer, request, kind);
    if (!answer.success) reportFailure(kind, request, answer.error, request.paperWidth);
    return { ...answer, missing };
  }

  // Turns a thrown error into an answer. `work` is called inside the `try`, so errors thrown
  // before its first `await` are caught too.
  async function catchFailure<Answer>(
    name: string,
    work: () => Promise<Answer>,
    onFailure?: (error: string) => void,
  ) {
    try {
      // The `await` is needed: without it a rejected promise would leave the function before
      // `catch` could see it.
      return await work();
    } catch (error) {
      console.error(`${name} error:`, error);
      onFailure?.(errorText(error));
      return { success: false, error: errorText(error) };
    }
  }

  host.handle({
    'escpos:print-doc': (request = {}) =>
      catchFailure(
        'escpos:print-doc',
        async () => {
          const sheet = renderDoc(request.doc, request);
          return { ...(await _escposSend(sheet, request, 'escpos')), translit: sheet.translit };
        },
        (error) => reportFailure('escpos', request, error),
      ),

    // If sending fails, the page reports that itself. But the page can't see whether the bytes stay in the
    // print queue, so the host watches them there.
    'escpos:raw': (request = {}) =>
      catchFailure('escpos:raw', async (): Promise<RawSendResult> => {
        // This refusal is returned, not thrown, so it is neither logged nor reported.
        if (!request.base64) return { success: false, error: 'Пустой поток' };
        return sendAndWatch(Buffer.from(String(request.base64), 'base64'), request, 'escpos');
      }),

    'escpos:probe': (request = {}) =>
      catchFailure('escpos:probe', () => {
        const { transport, printerName, paperWidth, font, codepage, cut, drawer } = request;
        console.log('escpos:probe', transport || 'spooler', printerName || '(default)');
        const dateStr = host.time.formatDateWithTimezone(new Date()) ?? '';
        const sheet = buildProbeSheet({ printerName, paperWidth, font, codepage, cut, drawer, dateStr });
        return _escposSend(sheet, request, 'escpos_probe');
      }),

    'escpos:codepage-dump': (request = {}) =>
      catchFailure('escpos:codepage-dump', () => {
        console.log('escpos:codepage-dump', request.from, '..', request.to);
        // The builder limits the range itself: 7 to 3 becomes 7 to 7, and without numbers it
        // prints tables 0 to 47.
        return _escposSend(buildCodepageDump(request), request, 'escpos_dump');
      }),

    'escpos:status': () =>
      catchFailure('escpos:status', async () => ({ success: true, status: await raw.getStatus() })),
  });
}
