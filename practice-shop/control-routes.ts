import type { DatabaseSync } from 'node:sqlite';
import type { Misbehaviour } from './faults.ts';
import { type Call, type Routes, refuse } from './http.ts';
import type { Shop } from './server.ts';
import type { Settings } from './settings.ts';

/**
 * Requests by which tests control a shop that runs in another process. They need no sign-in: the shop accepts
 * connections only from this computer, and a browser does not let web pages of other sites send JSON here.
 */
export function controlRoutes(shop: Pick<Shop, 'misbehave' | 'behave' | 'endSessions' | 'change'>): Routes {
  const commandHandler = (runCommand: (body: Call['body']) => void) => (call: Call) => {
    if (!call.headers['content-type']?.startsWith('application/json'))
      refuse(415, 'Content-Type: application/json');
    runCommand(call.body);
    return { success: true };
  };
  return {
    'POST /practice/misbehave': commandHandler((how) => shop.misbehave(how as Misbehaviour)),
    'POST /practice/behave': commandHandler(({ path }) => shop.behave(path)),
    'POST /practice/end-sessions': commandHandler(({ cashier_id }) => shop.endSessions(cashier_id)),
    'POST /practice/settings': commandHandler((settings) => shop.change(settings as Partial<Settings>)),
    'GET /practice/records/:table': ({ db, params }: Call) => ({ rows: readTable(db, params.table!) }),
  };
}

function readTable(db: DatabaseSync, table: string): object[] {
  const tableRow = db.prepare("SELECT name FROM sqlite_schema WHERE type = 'table' AND name = ?").get(table);
  return tableRow ? db.prepare(`SELECT * FROM ${tableRow.name}`).all() : refuse(404, `Нет таблицы ${table}`);
}
