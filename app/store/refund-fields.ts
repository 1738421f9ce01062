import { isRecord } from '../records/result.ts';
import type { Fields } from './json-records.ts';

const REFUND_FIELDS = [
  'service_fee_amount',
  'service_fee_percent',
  'service_fee_name',
  'bank_account_id',
  'bank_account_id_left',
  'terminal_transaction_id',
  'terminal_process_id',
  'terminal_payment_method',
  'terminal_cheque_data',
  'payment_terminal_id',
];

/**
 * Completes a sale with the fields that only another copy of the same sale has. The server's list may lack
 * the service fee, the bank accounts and the card terminal, and the barcodes and bonuses of the lines.
 * Without these fields an offline refund would pay too little, pay a bank's part out of the cash drawer, or
 * forget that a terminal still has to return the money.
 */
export function withMissingRefundFields(sale: Fields, otherCopy: Fields | null): Fields {
  if (!otherCopy) return sale;
  const missing = REFUND_FIELDS.filter((field) => otherCopy[field] && !sale[field]).map((field) => [
    field,
    otherCopy[field],
  ]);
  const otherLines = Array.isArray(otherCopy.items) ? otherCopy.items.filter(isRecord) : [];
  const withMissingLineFields = (item: unknown) => {
    if (!isRecord(item)) return item;
    const at = otherLines.findIndex(({ product_id }) => product_id === item.product_id);
    const knownFields = Object.entries(item).filter(([, value]) => value != null);
    return at < 0 ? item : { ...item, ...otherLines.splice(at, 1)[0], ...Object.fromEntries(knownFields) };
  };
  return {
    ...sale,
    ...Object.fromEntries(missing),
    ...(Array.isArray(sale.items) && { items: sale.items.map(withMissingLineFields) }),
  };
}
