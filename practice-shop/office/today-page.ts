/*
 * Builds the first page: the sales since midnight in the shop's time, their total, and a card for
 * each register. The script `today.js` asks for this address again every few seconds, so
 * everything that changes, the list, the total and the registers, must also be in the partial
 * answer.
 */
import type { DatabaseSync } from 'node:sqlite';
import { findOrCreatePairingCode } from '../endpoints/pairing.ts';
import { type Call, escapeHtml } from '../http.ts';
import { readSettings, type Settings } from '../settings.ts';
import { parseShopTime, shopDay, shopTime } from '../shop-time.ts';
import { emptyNote } from './list-markup.ts';
import { officePage } from './office-page.ts';
import { RECEIPT_WINDOW, salesCountAndTotals, salesTable } from './sales-table.ts';

/**
 * This limits only the table. The count and the total still cover the whole day.
 */
const MAX_ROWS = 50;

function registersMarkup(db: DatabaseSync, settings: Settings): string {
  // The check for an open shift belongs to the join. In a WHERE clause it would remove a register
  // whose shifts are all closed. A register appears once as long as it has no more than one open
  // shift.
  return db
    .prepare(
      `SELECT registers.id, registers.name, seen_at, people.name AS cashier FROM registers
       LEFT JOIN shifts ON register_id = registers.id AND closed_at IS NULL
       LEFT JOIN people ON people.id = cashier_id ORDER BY registers.id`,
    )
    .all()
    .map(({ id, name, seen_at, cashier }) => {
      // A register without `seen_at` has not been in contact yet.
      const seen = seen_at ? `на связи в ${shopTime(String(seen_at), settings)}` : 'ещё не подключена';
      return `<div class="register"><b>${escapeHtml(name)}</b><span class="code">${findOrCreatePairingCode(db, Number(id))}</span>
<small>${seen}${cashier ? `<br><span class="good">смена: ${escapeHtml(cashier)}</span>` : ''}</small></div>`;
    })
    .join('');
}

/** The shop's first page: today's sales, and the pairing code of each register. */
export function todayPage(call: Call): object {
  const { db } = call;
  const settings = readSettings(db);
  // The same text sets the filter here and goes into the link to all sales, so both begin at the
  // same midnight.
  const from = `${shopDay(new Date().toISOString(), settings)} 00:00`;
  const today = { where: 'unixepoch(created_at) >= ?', values: [parseShopTime(from, settings) / 1000] };
  const { receipts, totalsMarkup } = salesCountAndTotals(db, today);
  const allSalesLink = `<footer class="list-foot"><a href="/sales?from=${encodeURIComponent(from)}">Все чеки за сегодня</a></footer>`;
  // With 50 receipts all of them are in the table. From 51 on, the link to the full list appears
  // below it.
  const list = receipts
    ? salesTable(db, settings, today, { limit: `LIMIT ${MAX_ROWS}`, withDays: false }) +
      (receipts > MAX_ROWS ? allSalesLink : '')
    : emptyNote('Сегодня продаж ещё не было.');
  const registerMarkup = registersMarkup(db, settings);
  const main = `<section class="sheet">
  <h1>Продажи сегодня</h1>
  <div id="list" class="table-container">${list}</div>
</section>
<aside>
  <div class="tools">
    <h2>Подключить кассу</h2>
    <small>Введите код на кассе: «Подключить по коду». Кассе на этом компьютере сначала укажите адрес этой страницы.</small>
    <div id="registers">${registerMarkup}</div>
  </div>
  <div class="total" id="total">${totalsMarkup}</div>
  <a class="btn btn-main btn-corner" href="/pos">ОТКРЫТЬ КАССУ</a>
</aside>${RECEIPT_WINDOW}`;
  // The names in `data-into` are the ids of the elements in `main` that receive the new content.
  const partial = `${list}<template data-into="total">${totalsMarkup}</template><template data-into="registers">${registerMarkup}</template>`;
  return officePage(call, { main, partial, scripts: ['today', 'receipt'] });
}
