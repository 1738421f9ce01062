import type { AdminAuth, AdminAuthLog, Cashier } from '../../records/people.ts';
import type { IpcResult } from '../../records/result.ts';
import { countListEntries, findInList, readList, replaceList, setListField } from '../lists.ts';
import { addToOutbox, markSent, unsentRecords } from '../outbox.ts';
import { hashPin, isReadableHash, pinMatches } from '../pin-hash.ts';
import { inTransaction, type Store } from '../store.ts';
import { selectUsableRows, type UnusableField, unusableField } from '../unusable-rows.ts';

const WRONG_PIN = { success: false, error: 'Неверный PIN-код' };
const UNKNOWN_PIN = { success: false, error: 'Неверный PIN, или он ещё не вводился здесь онлайн' };

const isAdmin = (person: Cashier) => person.role === 'admin';
/** The till can't check this person's PIN until the server has accepted it once. */
const hasUnreadableHash = ({ pin_hash }: Cashier) => Boolean(pin_hash) && !isReadableHash(pin_hash);

export function syncCashiers(db: Store, sent: Cashier[]): IpcResult & UnusableField & { count: number } {
  const { rows: cashiers, unusable } = selectUsableRows(sent);
  const replacePeople = (kind: 'cashier' | 'admin', people: Cashier[]) => {
    const previous = new Map(readList<Cashier>(db, kind).map((person) => [person.id, person]));
    const entries = people.map((person) => ({
      id: person.id,
      record: withOwnHash(person, previous.get(person.id)),
    }));
    replaceList(db, kind, entries);
  };
  inTransaction(db, () => {
    replacePeople(
      'cashier',
      cashiers.filter((person) => !isAdmin(person)),
    );
    replacePeople('admin', cashiers.filter(isAdmin));
  });
  return { success: true, count: cashiers.length, ...unusableField(unusable) };
}

/** The till's own hash stays valid until the server's hash changes, because then the PIN has changed. */
function withOwnHash(person: Cashier, previous: Cashier | undefined): Cashier {
  if (!person.pin_hash || previous?.server_pin_hash !== person.pin_hash) return person;
  return { ...person, pin_hash: previous.pin_hash, server_pin_hash: person.pin_hash };
}

/**
 * Call this when the server has accepted a PIN. If the person's hash does not match it, the till makes a hash
 * of its own, because the server may hash PINs in any form. Returns whether the PIN was new to the till.
 */
export async function keepAcceptedPin(
  db: Store,
  kind: 'cashier' | 'admin',
  id: number,
  pin: string,
): Promise<IpcResult & { isNew: boolean }> {
  if (await pinMatches(pin, findInList<Cashier>(db, kind, 'id', id)?.pin_hash))
    return { success: true, isNew: false };
  const ownHash = await hashPin(pin);
  const person = findInList<Cashier>(db, kind, 'id', id);
  if (person?.pin_hash)
    inTransaction(db, () => {
      setListField(db, kind, id, 'server_pin_hash', person.server_pin_hash ?? person.pin_hash!);
      setListField(db, kind, id, 'pin_hash', ownHash);
    });
  return { success: true, isNew: true };
}

/**
 * The people who may sign in at the till. Administrators are not among them. An unreadable hash is left out,
 * so that the cashier page does not offer this cashier without the server.
 */
export function getCashiers(db: Store): Cashier[] {
  return readList<Cashier>(db, 'cashier').map((person) =>
    hasUnreadableHash(person) ? { ...person, has_pin: true, pin_hash: null } : person,
  );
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
  if (admin) return { success: true, admin_id: admin.id, admin_name: admin.display_name || admin.name };
  return admins.some(hasUnreadableHash) ? UNKNOWN_PIN : WRONG_PIN;
}

export function getUnsyncedAdminAuthorizations(db: Store): AdminAuthLog[] {
  return unsentRecords<AdminAuthLog>(db, 'admin_authorization');
}

export function markAdminAuthorizationSynced(db: Store, localId: number): IpcResult {
  markSent(db, 'admin_authorization', 'id', [localId]);
  return { success: true };
}
