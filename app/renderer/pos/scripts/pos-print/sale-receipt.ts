/**
 * Prints the receipt of a sale: the fiscal operator's version if the shop wants it and it is available,
 * otherwise the till's own. Both are printed directly if possible, otherwise through the driver.
 */
import { page, type Tape } from '../../../../receipts/html.ts';
import { saleLayout } from '../../../../receipts/paper-layouts.ts';
import type { PaperSale } from '../../../../receipts/sale.ts';
import { direct, driver } from '../../../../receipts/signs.ts';
import {
  _resolvePaperWidth,
  currentTape,
  type DrawerOpts,
  escposPayHasCash,
  salePaper,
} from '../../lib/papers.ts';
import { askServer, NO_TIMEOUT } from '../../lib/server.ts';
import { showToast } from '../pos-core/index.ts';
import { _printHtmlDocument, printDirectlyOrAsPage, printWithoutSuccessNotice } from './print-document.ts';
import { tryPrintWebkassaReceipt, usesReadyReceipt } from './ready-receipt.ts';

/** Prints a receipt on demand. It returns immediately, before the receipt is printed. */
export function printReceipt(sale: PaperSale, drawer?: DrawerOpts): void {
  if (!usesReadyReceipt(sale.sale_id, sale)) {
    _printReceiptOwn(sale, false, drawer);
    return;
  }
  tryPrintWebkassaReceipt(sale.sale_id, sale, drawer).then((isPrinted) => {
    if (!isPrinted) _printReceiptOwn(sale, false, drawer);
  });
}

export function _printReceiptOwn(sale: PaperSale, _legacy = false, drawer?: DrawerOpts): void {
  const printPage = () => _printHtmlDocument(saleHtml(sale, currentTape()), _resolvePaperWidth());
  printDirectlyOrAsPage(() => salePaper(sale, direct), printPage, _legacy, drawer);
}

export const saleHtml = (sale: PaperSale, tape: Tape) =>
  page(salePaper(sale, driver), saleLayout(sale), tape);

/** Called after every sale. The caller doesn't wait for it. */
export async function autoPrintReceipt(sale: PaperSale): Promise<void> {
  if (!window.printerSettings?.auto_print) return;
  // Read the bank account before the first `await`. After it, the page may already show the next customer's
  // choice.
  const leftIsBank = sale.bank_account_id_left || window.selectedBankAccountIdLeft;
  const drawer = { cashDrawer: escposPayHasCash(sale.payment_method, sale.cash_amount, leftIsBank) };
  if (await tryPrintWebkassaReceipt(sale.sale_id, sale, drawer)) return;
  const printPage = () => _autoPrintReceiptHtml(sale);
  if (!window.escposHandled?.(() => salePaper(sale, direct), printPage, drawer)) await printPage();
}

const _autoPrintReceiptHtml = (sale: PaperSale) =>
  printWithoutSuccessNotice(generateReceiptHtml(sale), _resolvePaperWidth());

/**
 * The automatic receipt takes the shop's data from the printer settings, and has more empty paper at its end.
 */
export function generateReceiptHtml(sale: PaperSale): string {
  return page(salePaper(sale, driver, window.printerSettings), saleLayout(sale, 3), currentTape());
}

export async function printReceiptById(saleId: number): Promise<void> {
  const path = `/api/pos/sale/${encodeURIComponent(saleId)}`;
  const { answer, failure } = await askServer<{ sale: PaperSale }>(path, { timeoutMs: NO_TIMEOUT });
  if (answer.success && answer.sale) printReceipt(answer.sale);
  else showToast(failure ? 'Ошибка сервера' : answer.error || 'Ошибка загрузки чека', 'error');
}
