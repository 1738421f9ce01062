/** Makes the papers of `app/receipts/`, with the page's data about the shop, the till and the paper roll. */
import type { PaperLine } from '../../../receipts/blocks.ts';
import { formatDateWithSeconds, formatReceiptDateTime } from '../../../receipts/format.ts';
import type { PaperContext, RecordOrigin, Shop } from '../../../receipts/frame.ts';
import type { Tape } from '../../../receipts/html.ts';
import { type PaperRefund, refundLines } from '../../../receipts/refund.ts';
import { type PaperRepayment, repaymentLines } from '../../../receipts/repayment.ts';
import { type PaperSale, saleLines } from '../../../receipts/sale.ts';
import type { Signs } from '../../../receipts/signs.ts';
import { findById } from './dom.ts';

/** The shop's texts for its papers, and the measures of the paper roll. */
export interface ReceiptSettings extends Shop {
  /** Millimetres. */
  paper_width?: number;
  left_padding?: number;
  right_padding?: number;
  /** VAT rates by the register's id. They replace the shop's `vat_rate`. */
  vat_rate_by_register?: Record<string, unknown>;
}

export interface PrinterSettings extends ReceiptSettings {
  /** Empty for the system's default printer. */
  printer_name?: string;
  auto_print?: boolean;
}

/**
 * `cashDrawer` opens the drawer, if direct printing is on. Set it only right after a payment or refund in
 * cash, not when a paper is printed again.
 */
export interface DrawerOpts {
  cashDrawer?: boolean;
  /** 1 for a fiscal operator's receipt that is laid out for the printer's small font. */
  font?: number;
}

export function posVatRate(settings: ReceiptSettings | undefined): number {
  const register = currentShift?.register_id || currentShift?.cash_register_id;
  const registerRate = register ? settings?.vat_rate_by_register?.[String(register)] : undefined;
  return Number(registerRate === undefined ? settings?.vat_rate : registerRate) || 0;
}

export function _resolvePaperWidth(): number {
  return Number(window.receiptSettings?.paper_width || window.printerSettings?.paper_width) || 58;
}

export const _receiptFontFace = (): string => window.WK_RECEIPT_FONT_CSS ?? '';

export function currentTape(): Tape {
  const { left_padding, right_padding } = window.receiptSettings ?? {};
  return {
    width: _resolvePaperWidth(),
    left: Number(left_padding ?? 0),
    right: Number(right_padding ?? 2),
    fontFace: _receiptFontFace(),
  };
}

export function salePaper(sale: PaperSale, signs: Signs, settings = window.receiptSettings): PaperLine[] {
  return saleLines(sale, { ...settings, vat_rate: posVatRate(settings) }, paperContextOf(sale), signs);
}

export function refundPaper(refund: PaperRefund, signs: Signs): PaperLine[] {
  return refundLines(refund, window.receiptSettings ?? {}, paperContextOf(refund), signs);
}

export function repaymentPaper(repayment: PaperRepayment): PaperLine[] {
  const { created_at, cashier_name } = repayment;
  return repaymentLines(
    repayment,
    window.receiptSettings ?? {},
    paperContextOf({ created_at, cashier_name }),
  );
}

/** Data that the record lacks comes from the clock and from the page's header. */
function paperContextOf(record: RecordOrigin): PaperContext {
  const headerText = (id: string) => findById(id)?.textContent?.trim() ?? '';
  const shift = typeof currentShiftNumber === 'undefined' ? '' : currentShiftNumber;
  return {
    date: formatReceiptDateTime(record.created_at) || formatDateWithSeconds(new Date()),
    register: record.register_name || headerText('posRegisterName'),
    shift: String(record.shift_number || shift || ''),
    cashier: record.cashier_name || headerText('cashierName') || 'Кассир',
  };
}

/** True if a payment put cash into the drawer. The left part of a mixed payment may have gone to a bank. */
export function escposPayHasCash(method: unknown, cashAmount: unknown, leftIsBank: unknown): boolean {
  if (method === 'cash') return cashAmount == null || Number(cashAmount) > 0;
  return method === 'mixed' && !leftIsBank && Number(cashAmount) > 0;
}
