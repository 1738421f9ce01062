/**
 * Prints the receipt that the fiscal operator has laid out, for shops that want it
 * instead of the till's own one.
 */
import type { WithLoyalty } from '../../../../receipts/loyalty.ts';
import {
  type OfdReceiptLine,
  type ReadyOptions,
  readyHtml,
  readyReceiptFont,
  readyReceiptLines,
} from '../../../../receipts/ready.ts';
import type { PaperSale } from '../../../../receipts/sale.ts';
import { shopRules } from '../../lib/context.ts';
import { _resolvePaperWidth, currentTape, type DrawerOpts } from '../../lib/papers.ts';
import { askServer } from '../../lib/server.ts';
import { posFlag } from '../pos-core/index.ts';
import { _printHtmlDocument, printDirectlyOrAsPage } from './print-document.ts';

const READY_RECEIPT_TIMEOUT_MS = 8000;

interface ReadyReceiptAnswer extends WithLoyalty {
  lines: OfdReceiptLine[];
  receipt_number: string;
}

export function shouldUseWebkassaReceipt(): boolean {
  const rules = shopRules();
  return (
    !window.isOfflineMode && Boolean(rules.pos_print_webkassa_receipt) && rules.ofd_provider === 'webkassa'
  );
}

export const usesReadyReceipt = (saleId: PaperSale['sale_id'], sale?: PaperSale): boolean =>
  Boolean(saleId) && shouldUseWebkassaReceipt() && !_wkSkipLocal(sale);

/**
 * A sale that only this till has (`_local`) has a local id. On the server this id may belong to another
 * customer's sale, so such a sale is always skipped. An uploaded sale keeps its "OFF-" number but has the
 * server's id, so it is skipped only if the server's flag says so.
 */
function _wkSkipLocal(sale?: PaperSale): boolean {
  if (sale?._local) return true;
  return posFlag('wk_local_receipt_guard') && String(sale?.receipt_number).startsWith('OFF-');
}

/** The fiscal operator's codes: 0 for paper of 80 mm, 3 for 58 mm. */
const _webkassaPaperKind = () => (_resolvePaperWidth() >= 80 ? 0 : 3);

/** Returns false if the caller must print the till's own receipt. Never rejects. */
export async function tryPrintWebkassaReceipt(
  saleId: PaperSale['sale_id'],
  sale?: PaperSale,
  drawer?: DrawerOpts,
): Promise<boolean> {
  if (!usesReadyReceipt(saleId, sale)) return false;
  const path = `/api/pos/sale/${encodeURIComponent(saleId!)}/webkassa-receipt?paper_kind=${_webkassaPaperKind()}`;
  const { answer, failure } = await askServer<ReadyReceiptAnswer>(path, {
    timeoutMs: READY_RECEIPT_TIMEOUT_MS,
  });
  const { lines } = answer;
  if (!answer.success || !Array.isArray(lines) || lines.length === 0) {
    console.warn('Чек ОФД не получен, печатаем свой:', failure ?? answer.error);
    return false;
  }
  try {
    printReadyReceipt(
      lines,
      { receiptNumber: answer.receipt_number, loyalty: sale?.loyalty || answer.loyalty },
      drawer,
    );
    return true;
  } catch (error) {
    console.error('Чек ОФД не собрался, печатаем свой:', error);
    return false;
  }
}

function printReadyReceipt(lines: OfdReceiptLine[], options: ReadyOptions, drawer?: DrawerOpts): void {
  const paperWidth = _resolvePaperWidth();
  const font = readyReceiptFont(lines, paperWidth);
  const printPage = () => _printHtmlDocument(buildWebkassaReceiptHtml(lines, options), _resolvePaperWidth());
  printDirectlyOrAsPage(() => readyReceiptLines(lines, { ...options, paperWidth, font }), printPage, false, {
    ...drawer,
    font,
  });
}

export const buildWebkassaReceiptHtml = (lines: OfdReceiptLine[], options: ReadyOptions = {}) =>
  readyHtml(lines, options, currentTape());
