import type { DatabaseSync, SQLInputValue } from 'node:sqlite';
import { safe } from '../http.ts';
import type { Settings } from '../settings.ts';
import { shopDateTime, shopTime } from '../shop-time.ts';
import { money, number } from './list.ts';

export const PAID_BY: Record<string, string> = {
  cash: 'наличные',
  card: 'карта',
  mixed: 'смешанная',
  debt: 'в долг',
};

/** SQL over the table `sales`, with its values. */
export interface Choice {
  where: string;
  values: SQLInputValue[];
}

const REFUNDED = '(SELECT total FROM refunds WHERE sale_id = sales.id)';

/** The newest first, by the time of the sale and not of its upload. */
export function salesTable(
  db: DatabaseSync,
  settings: Settings,
  { where, values }: Choice,
  { limit, withDays }: { limit: string; withDays: boolean },
): string {
  const rows = db
    .prepare(
      `SELECT id, receipt_number, created_at, total, payment_method, came_by, ${REFUNDED} AS refunded,
         (SELECT name FROM people WHERE id = cashier_id) AS cashier
       FROM sales WHERE ${where} ORDER BY unixepoch(created_at) DESC, id DESC ${limit}`,
    )
    .all(...values)
    .map(
      (sale) => `<tr data-sale="${sale.id}">
  <td><button type="button">${safe(sale.receipt_number)}</button>
    <small>${(withDays ? shopDateTime : shopTime)(String(sale.created_at), settings)}</small></td>
  <td>${safe(sale.cashier)}${sale.came_by === 'upload' ? '<small>догружен с кассы</small>' : ''}</td>
  <td>${safe(PAID_BY[String(sale.payment_method)])}</td>
  <td class="amount"><b>${money(sale.total)}</b>${sale.refunded ? `<small class="bad">возврат ${money(sale.refunded)}</small>` : ''}</td>
</tr>`,
    );
  return `<div class="rows"><table>
<thead><tr><th>Чек</th><th>Кассир</th><th>Оплата</th><th class="amount">Сумма</th></tr></thead>
<tbody>${rows.join('')}</tbody>
</table></div>`;
}

/** The corner of the sheet: what these sales brought, less what was taken back of them. */
export function salesTotal(
  db: DatabaseSync,
  { where, values }: Choice,
): { receipts: number; corner: string } {
  const { receipts, sold, refunded } = db
    .prepare(
      `SELECT count(*) AS receipts, total(total) AS sold, total(${REFUNDED}) AS refunded FROM sales WHERE ${where}`,
    )
    .get(...values) as { receipts: number; sold: number; refunded: number };
  const left = sold - refunded;
  const corner = `<p class="figures"><span>ЧЕКОВ <b>${number(receipts)}</b></span><span>ВОЗВРАТЫ <b>${money(refunded)}</b></span></p>
<b>ВЫРУЧКА</b><p class="sum${left >= 1_000_000 ? ' long' : ''}">${money(left)}</p>`;
  return { receipts, corner };
}

export const RECEIPT_WINDOW = `<div class="modal-overlay" id="receipt-modal" onclick="closeModalOnOverlay(event)">
<div class="modal" role="dialog" aria-modal="true" aria-label="Чек" id="receipt"></div></div>`;
