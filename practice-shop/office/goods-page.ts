import type { SQLInputValue } from 'node:sqlite';
import { wordsOf } from '../../app/store/words.ts';
import { type Call, safe } from '../http.ts';
import { frame } from './frame.ts';
import { count, filter, money, nothing, number, paging, searchBar } from './list.ts';
import { categories } from './products.ts';
import { GOODS_STATES } from './states.ts';

function row(product: Record<string, unknown>): string {
  const { id, name, barcode, category, price, unit, stock_quantity: stock, is_universal } = product;
  const left = stock === null ? '' : `${number(stock)} ${safe(unit)}`;
  const costs = price || is_universal ? money(price) : '<span class="bad">нет цены</span>';
  return `<tr>
  <td class="tick"><input class="check row-check" type="checkbox" value="${id}" aria-label="${safe(name)}" onchange="onSelectionChange()"></td>
  <td>${safe(name)}<small>${[barcode, category].filter(Boolean).map(safe).join(' · ')}</small></td>
  <td class="amount${Number(stock) > 0 ? '' : ' bad'}">${left}</td>
  <td class="amount"><b>${costs}</b></td>
</tr>`;
}

/** The newest first: a product that was just made stands at the top. */
function goodsList({ db, query }: Call): string {
  const values: SQLInputValue[] = wordsOf(query.get('search') ?? '');
  const conditions = values.map(
    () =>
      `instr(name_lower || ' ' || barcode || ' ' ||
         coalesce((SELECT group_concat(code, ' ') FROM product_codes WHERE product_id = products.id), ''), ?)`,
  );
  if (query.get('category')) {
    conditions.push('category_id = ?');
    values.push(Number(query.get('category')) || 0);
  }
  conditions.push(GOODS_STATES[query.get('state') ?? '']?.where ?? 'true');
  const from = `products WHERE ${conditions.join(' AND ')}`;
  const total = count(db, from, ...values);
  if (!total) return nothing('Таких товаров нет');
  const { limit, foot } = paging(query, total);
  const rows = db
    .prepare(
      `SELECT *, (SELECT name FROM categories WHERE id = category_id) AS category FROM ${from} ORDER BY id DESC ${limit}`,
    )
    .all(...values);
  return `<div class="rows"><table>
<thead><tr>
  <th class="tick"><input class="check" id="check-all" type="checkbox" aria-label="Выбрать все" onchange="toggleSelectAll(this, '.row-check')"></th>
  <th>Наименование</th><th class="amount">Остаток</th><th class="amount">Цена</th>
</tr></thead>
<tbody>${rows.map(row).join('')}</tbody>
</table></div>${foot}`;
}

export function goodsPage(call: Call): object {
  const { db, query } = call;
  const partial = goodsList(call);
  const states = Object.entries(GOODS_STATES).map(([state, { label }]) => [state, label] as const);
  const main = `<section class="sheet">
  ${searchBar(query, 'Название или штрихкод')}
  <div id="list" class="table-container">${partial}</div>
</section>
<aside>
  <div class="tools">
    ${filter(query, 'category', 'Категория', categories(db))}
    ${filter(query, 'state', 'Показать', states)}
    <button class="btn btn-danger" id="delete-products" type="button" disabled>
      <span class="icon icon-trash-2"></span>Удалить <span id="selected-count"></span>
    </button>
  </div>
  <button class="btn btn-main btn-corner" id="new-product" type="button">НОВЫЙ ТОВАР</button>
</aside>`;
  return frame(call, { main, partial, scripts: ['goods'] });
}
