import type { AdminAuth, AdminAuthLog, Cashier } from '../../records/people.ts';
import type { IpcResult } from '../../records/result.ts';
import { countList, findInList, readList, replaceList } from '../lists.ts';
import { sift, type Unusable, unusable } from '../odd-rows.ts';
import { markSent, send, waiting } from '../outbox.ts';
import { pinMatches } from '../pin-hash.ts';
import { change, type Store } from '../store.ts';

const REFUSAL = { success: false, error: 'Неверный PIN-код' };

const isAdmin = (person: Cashier) => person.role === 'admin';

export function syncCashiers(db: Store, sent: Cashier[]): IpcResult & Unusable & { count: number } {
  const { rows: cashiers, odd } = sift(sent);
  const entries = (people: Cashier[]) => people.map((record) => ({ id: record.id, record }));
  change(db, () => {
    replaceList(db, 'cashier', entries(cashiers.filter((person) => !isAdmin(person))));
    replaceList(db, 'admin', entries(cashiers.filter(isAdmin)));
  });
  return { success: true, count: cashiers.length, ...unusable(odd) };
}

/** Those who may sign in at the till; administrators are not among them. */
export function getCashiers(db: Store): Cashier[] {
  return readList(db, 'cashier');
}

export function getCashiersCount(db: Store): number {
  return countList(db, 'cashier');
}

export async function verifyCashierPin(
  db: Store,
  cashierId: number,
  pin: string,
): Promise<IpcResult & { cashier?: Cashier }> {
  const cashier = findInList<Cashier>(db, 'cashier', 'id', cashierId);
  return cashier && (await pinMatches(pin, cashier.pin_hash)) ? { success: true, cashier } : REFUSAL;
}

/** Records every attempt for the later upload. */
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
  send(db, 'admin_authorization', {
    admin_id: admin?.id ?? null,
    cashier_id: cashierId,
    action_type: actionType,
    details,
    success: Boolean(admin),
    created_at: new Date().toISOString(),
  });
  // The record has no id on the server yet, so the answer has no `authorization_id`.
  return admin
    ? { success: true, admin_id: admin.id, admin_name: admin.display_name || admin.name }
    : REFUSAL;
}

export function getUnsyncedAdminAuthorizations(db: Store): AdminAuthLog[] {
  return waiting<AdminAuthLog>(db, 'admin_authorization');
}

export function markAdminAuthorizationSynced(db: Store, localId: number): IpcResult {
  markSent(db, 'admin_authorization', 'id', [localId]);
  return { success: true };
}
