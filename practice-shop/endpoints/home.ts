import { type Call, html, type Routes } from '../http.ts';
import { readSettings } from '../settings.ts';
import { pairingCode } from './pairing.ts';

const safe = (text: unknown) =>
  String(text).replace(
    /[&<>"]/g,
    (sign) => ({ '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' })[sign]!,
  );

/** The shop's own page: which code connects which register. */
function home({ db }: Call): object {
  const { shop_name } = readSettings(db);
  const registers = db.prepare('SELECT id, name, app_version, seen_at FROM registers ORDER BY id').all();
  const rows = registers.map(
    ({ id, name, seen_at }) => `<tr><th>${safe(name)}</th><td class="code">${pairingCode(db, Number(id))}</td>
      <td>${seen_at ? `на связи ${safe(new Date(String(seen_at)).toLocaleTimeString('ru-RU'))}` : 'не подключена'}</td></tr>`,
  );
  return html(`<!doctype html>
<html lang="ru">
<meta charset="utf-8">
<title>${safe(shop_name)}</title>
<link rel="stylesheet" href="/static/css/torvel.css">
<style>
  body { max-width: 720px; margin: 40px auto; padding: 0 16px; }
  th, td { padding: 12px 24px 12px 0; text-align: left; }
  .code { font-size: 32px; font-weight: 700; letter-spacing: 4px; }
</style>
<h1>${safe(shop_name)}</h1>
<h2>Подключить кассу</h2>
<p>Введите код на кассе: «Подключить по коду».</p>
<table>${rows.join('')}</table>
`);
}

export const homePage: Routes = { 'GET /': home };
