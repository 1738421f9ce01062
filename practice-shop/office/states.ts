import { isOfdEnabled } from '../fiscal.ts';
import type { Settings } from '../settings.ts';

/** Products that the administrator should check. `where` is an SQL condition on the table `products`. */
export const GOODS_STATES: Record<string, { label: string; where: string }> = {
  sold_out: { label: 'Закончились', where: 'stock_quantity <= 0' },
  no_price: { label: 'Без цены', where: 'price = 0 AND NOT is_universal' },
};

/** An SQL condition for the sales that the fiscal operator should have, but does not have. */
export function unfiscalizedSalesSql(settings: Settings): string {
  if (!isOfdEnabled(settings)) return 'false';
  const mode = settings.ofd_fiscal_mode;
  if (mode === 'all') return 'fiscal_number IS NULL';
  const kind = ['cash', 'card'].find((known) => known === mode);
  return kind
    ? `fiscal_number IS NULL AND sales.id IN (SELECT sale_id FROM sale_payments WHERE kind = '${kind}')`
    : 'false';
}
