import type { AdminAuth, AdminAuthLog, Cashier } from '../../records/people.ts';
import type { IpcResult } from '../../records/result.ts';
import { countListEntries, findInList, readList, replaceList } from '../lists.ts';
import { addToOutbox, markSent, unsentRecords } from '../outbox.ts';
import { pinMatches } from '../pin-hash.ts';
import { inTransaction, type Store } from '../store.ts';
import { selectUsableRows, type UnusableField, unusableField } from '../unusable-rows.ts';

const WRONG_PIN = { success: false, error: 'Неверный PIN-код' };

const isAdmin = (person: Cashier) => person.role === 'admin';

export function syncCashiers(db: Store, sent: Cashier[]): IpcResult & UnusableField & { count: number } {
  const { rows: cashiers, unusable } = selectUsableRows(sent);
  const toEntries = (people: Cashier[]) => people.map((record) => ({ id: record.id, record }));
  inTransaction(db, () => {
    replaceList(db, 'cashier', toEntries(cashiers.filter((person) => !isAdmin(person))));
    replaceList(db, 'admin', toEntries(cashiers.filter(isAdmin)));
  });
  return { success: true, count: cashiers.length, ...unusableField(unusable) };
}

/** The people who may sign in at the till. Administrators are not among them. */
export function getCashiers(db: Store): Cashier[] {
  return readList(db, 'cashier');
}

export function getCashiersCount(db: Store): number {
  return countListEntries(db, 'cashier');
}

export async function verifyCashierPin(
  db: Store,
  cashierId: number,
  pin: string,
): Promise<IpcResult & { cashier?: Cashier }> {
  const cashier = findInList<Cashier>(db, 'cashier', 'id', cashierId);
  return cashier && (await pinMatches(pin, cashier.pin_hash)) ? { success: true, cashier } : WRONG_PIN;
}

/** Checks an administrator's PIN. Every try is logged, so that it can be uploaded later. */
export async function verifyAdminPinOffline(
  db: Store,
  pin: string,
  actionType: string,
  details: unknown,
  cashierId: number | null,
): Promise<IpcResult & Partial<AdminAuth>> {
  const admins = readList<Cashier>(db, 'admin');
  const matches = await Promise.all(admins.map((admin) => pinMatches(pin, admin.pin_hash)));
  const admin = admins[matches.indexOf(true)];
  addToOutbox(db, 'admin_authorization', {
    admin_id: admin?.id ?? null,
    cashier_id: cashierId,
    action_type: actionType,
    details,
    success: Boolean(admin),
    created_at: new Date().toISOString(),
  });
  // The log entry has no id on the server yet, so the answer has no `authorization_id`.
  return admin
    ? { success: true, admin_id: admin.id, admin_name: admin.display_name || admin.name }
    : WRONG_PIN;
}

export function getUnsyncedAdminAuthorizations(db: Store): AdminAuthLog[] {
  return unsentRecords<AdminAuthLog>(db, 'admin_authorization');
}

export function markAdminAuthorizationSynced(db: Store, localId: number): IpcResult {
  markSent(db, 'admin_authorization', 'id', [localId]);
  return { success: true };
}
