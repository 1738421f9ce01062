import type { DatabaseSync } from 'node:sqlite';
import type { Misbehaviour } from './faults.ts';
import { type Call, type Routes, refuse } from './http.ts';
import type { Shop } from './server.ts';
import type { Settings } from './settings.ts';

/**
 * What tests do to a shop that runs in a process of its own. The shop listens to this computer alone, and a
 * web page open on it can't send JSON to another address unasked, so nobody else comes here.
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
