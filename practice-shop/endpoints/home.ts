/*
 * Builds the shop's own web page as one HTML string, with the registers and their pairing codes
 * above today's sales. `home` reads the settings and hands them with the database to `registers`
 * and `todaysSales`, which return finished markup. Names and receipt numbers pass through `safe`
 * while that markup is built, because `home` inserts the result as it is. The page has no script
 * and stays current by reloading every ten seconds.
 */
import type { DatabaseSync } from 'node:sqlite';
import { type Call, html, type Routes, safe } from '../http.ts';
import { readSettings, type Settings } from '../settings.ts';
import { shopTime } from '../shop-time.ts';
import { pairingCode } from './pairing.ts';

/**
 * Rounds to whole tenge for display only. Two sales of 10.4 are shown as 10 each, while their
 * total of 20.8 is shown as 21.
 */
const money = (amount: unknown) => `${Math.round(Number(amount)).toLocaleString('ru-RU')} ₸`;
/**
 * The sales table prints the result of this lookup directly, so a new payment method needs an
 * entry here.
 */
const paidBy: Record<string, string> = {
  cash: 'наличные',
  card: 'карта',
  mixed: 'смешанная',
  debt: 'в долг',
};

function registers(db: DatabaseSync, settings: Settings): string {
  // The test for an open shift stands in the join and not in a WHERE, because there it would drop
  // registers whose shifts are all closed. Such a register stays in the list with an empty
  // cashier.
  const rows = db
    .prepare(
      `SELECT registers.id, registers.name, seen_at, people.name AS cashier FROM registers
       LEFT JOIN shifts ON register_id = registers.id AND closed_at IS NULL
       LEFT JOIN people ON people.id = cashier_id ORDER BY registers.id`,
    )
    .all();
  return rows
    .map(({ id, name, seen_at, cashier }) => {
      const seen = seen_at ? `на связи в ${shopTime(String(seen_at), settings)}` : 'ещё не подключена';
      return `<tr><td>${safe(name)}</td><td class="code">${pairingCode(db, Number(id))}</td>
        <td>${seen}${cashier ? `<br>смена: ${safe(cashier)}` : ''}</td></tr>`;
    })
    .join('');
}

function todaysSales(db: DatabaseSync, settings: Settings): string {
  // The Swedish locale writes a date as year-month-day. Both sides are formatted this way in the
  // shop's time zone, so comparing the strings compares calendar days. In a zone 5 hours ahead of
  // UTC, a sale stored at 20:00 UTC belongs to the next day.
  const today = new Date().toLocaleDateString('sv-SE', { timeZone: settings.timezone });
  // The day is picked out in code from the newest 1000 sales, so the count and the sum are taken
  // from within these.
  const sales = db
    .prepare(
      `SELECT receipt_number, created_at, total, payment_method, came_by, people.name AS cashier
       FROM sales JOIN people ON people.id = cashier_id ORDER BY sales.id DESC LIMIT 1000`,
    )
    .all()
    .filter(
      ({ created_at }) =>
        new Date(String(created_at)).toLocaleDateString('sv-SE', { timeZone: settings.timezone }) === today,
    );
  if (!sales.length) return '<p>Сегодня продаж ещё не было.</p>';
  // The table stops at the 30 newest sales, while the count and the sum use the whole filtered
  // list.
  const rows = sales.slice(0, 30).map(
    (
      sale,
    ) => `<tr><td>${safe(sale.receipt_number)}</td><td>${shopTime(String(sale.created_at), settings)}</td>
      <td>${safe(sale.cashier)}</td><td>${paidBy[String(sale.payment_method)]}</td>
      <td>${sale.came_by === 'upload' ? 'догружен с кассы' : ''}</td><td class="amount">${money(sale.total)}</td></tr>`,
  );
  const total = sales.reduce((sum, sale) => sum + Number(sale.total), 0);
  return `<p>Чеков: <b>${sales.length}</b>, на сумму <b>${money(total)}</b></p><table>${rows.join('')}</table>`;
}

/** The shop's own page: which code connects which register, and what was sold today. */
function home({ db }: Call): object {
  // The settings are read for each request, so a changed shop name or time zone appears at the
  // next reload.
  const settings = readSettings(db);
  return html(`<!doctype html>
<html lang="ru">
<head>
<meta charset="utf-8">
<meta http-equiv="refresh" content="10">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${safe(settings.shop_name)}</title>
<link rel="stylesheet" href="/static/css/torvel.css">
<style>
  body { height: auto; user-select: text; }
  main { max-width: 52rem; margin: 0 auto; padding: var(--space-6) var(--space-4); }
  section { margin-top: var(--space-6); padding: var(--space-4) var(--space-6); background: var(--paper);
    border: 1px solid var(--edge); border-radius: var(--radius); }
  h2, section p { margin-bottom: var(--space-2); }
  table { width: 100%; border-collapse: collapse; }
  td { padding: var(--space-3) var(--space-4) var(--space-3) 0; border-top: 1px solid var(--rule); }
  .code { font-size: var(--text-xl); font-weight: 700; letter-spacing: 0.2em; }
  .amount { padding-right: 0; text-align: right; font-weight: 700; white-space: nowrap; }
</style>
</head>
<body>
<main>
<h1>${safe(settings.shop_name)}</h1>
<section><h2>Подключить кассу</h2>
<p>Введите код на кассе: «Подключить по коду». Кассе на этом компьютере сначала укажите адрес этой страницы.
Касса в браузере: <a href="/pos">открыть</a>. Лента принтера: <a href="/counter">учебный прилавок</a>.</p>
<table>${registers(db, settings)}</table></section>
<section><h2>Продажи сегодня</h2>
${todaysSales(db, settings)}</section>
</main>
</body>
</html>
`);
}

export const homePage: Routes = { 'GET /': home };
