import { isRecord } from '../records/result.ts';
import type { Fields } from './record.ts';

const FACTS = [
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
 * The server's list may be silent about a sale's fee, its banks and its card terminal, and about its lines' codes and
 * bonuses. What this till knew of them stays, or a refund without the server would pay too little, pay a bank's part
 * out of the drawer, or forget that a terminal still has to return the money.
 */
export function withRefundFacts(listed: Fields, own: Fields | null): Fields {
  if (!own) return listed;
  const missing = FACTS.filter((fact) => own[fact] && !listed[fact]).map((fact) => [fact, own[fact]]);
  const lines = Array.isArray(own.items) ? own.items.filter(isRecord) : [];
  const withOwnLine = (item: unknown) => {
    if (!isRecord(item)) return item;
    const at = lines.findIndex(({ product_id }) => product_id === item.product_id);
    const told = Object.entries(item).filter(([, value]) => value != null);
    return at < 0 ? item : { ...item, ...lines.splice(at, 1)[0], ...Object.fromEntries(told) };
  };
  return {
    ...listed,
    ...Object.fromEntries(missing),
    ...(Array.isArray(listed.items) && { items: listed.items.map(withOwnLine) }),
  };
}
