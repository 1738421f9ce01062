import { isRecord } from '../records/result.ts';
import type { Fields } from './record.ts';

const FACTS = [
  'service_fee_amount',
  'service_fee_percent',
  'service_fee_name',
  'bank_account_id',
  'bank_account_id_left',
];

/**
 * The server's list may be silent about a sale's fee and its banks. What this till knew of them stays, or a refund
 * without the server would pay too little, or pay a bank's part out of the drawer.
 */
export function withRefundFacts(listed: Fields, kept: Fields | null): Fields {
  if (!kept) return listed;
  const missing = FACTS.filter((fact) => kept[fact] && !listed[fact]).map((fact) => [fact, kept[fact]]);
  const bearers = (Array.isArray(kept.items) ? kept.items : []).filter((item) => item?.service_fee);
  const withFee = (item: unknown) =>
    isRecord(item) && bearers.some(({ product_id }) => product_id === item.product_id)
      ? { service_fee: true, ...item }
      : item;
  return {
    ...listed,
    ...Object.fromEntries(missing),
    ...(Array.isArray(listed.items) && { items: listed.items.map(withFee) }),
  };
}
