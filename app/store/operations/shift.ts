import { randomUUID } from 'node:crypto';
import type { LocalShift, ServerShift } from '../../records/people.ts';
import type { IpcResult } from '../../records/result.ts';
import { getSetting, inTransaction, putSetting, type Store } from '../store.ts';

/**
 * The shift decides who may sell at this till. So it is on the disk before the answer, also during a save
 * batch.
 */
function saveLocalShift(db: Store, shift: LocalShift | null): void {
  inTransaction(db, () => putSetting(db, 'local_shift', shift), true);
}

/** The open shift of this till, or null. */
export function getLocalShift(db: Store): LocalShift | null {
  return getSetting(db, 'local_shift');
}

/** If a shift is already open, it is returned unchanged. */
export function openLocalShift(
  db: Store,
  opening: {
    cashier_id: number | null;
    cashier_name: string;
    cash_register_id: number | null;
    opened_at: string | null;
  },
): IpcResult & { shift?: LocalShift } {
  const openShift = getLocalShift(db);
  if (openShift) return { success: true, shift: openShift };
  const shift = {
    uid: randomUUID(),
    status: 'open',
    server_shift_id: null,
    owner_cashier_id: opening.cashier_id,
    owner_name: opening.cashier_name,
    opened_at: opening.opened_at ?? new Date().toISOString(),
    cash_register_id: opening.cash_register_id,
  };
  saveLocalShift(db, shift);
  return { success: true, shift };
}

/** Makes the local shift match the server's shift. If `serverShift` is null, the local shift is closed. */
export function applyServerShift(
  db: Store,
  serverShift: (Partial<ServerShift> & { id: number }) | null,
  registerId: number | null,
): IpcResult & { shift?: LocalShift | null } {
  const openShift = getLocalShift(db);
  if (!serverShift) {
    if (openShift) saveLocalShift(db, null);
    return { success: true, shift: null };
  }
  const sameShift = openShift?.server_shift_id === serverShift.id ? openShift : null;
  const shift = {
    uid: sameShift?.uid ?? randomUUID(),
    status: 'open',
    server_shift_id: serverShift.id,
    owner_cashier_id: serverShift.cashier_id ?? null,
    owner_name: serverShift.cashier_name ?? '',
    // The POS page stores this time with its time zone. The lists of some servers lack the zone.
    opened_at: sameShift?.opened_at ?? serverShift.opened_at ?? new Date().toISOString(),
    cash_register_id: registerId ?? serverShift.cash_register_id ?? null,
  };
  if (JSON.stringify(shift) !== JSON.stringify(openShift)) saveLocalShift(db, shift);
  return { success: true, shift };
}

export function closeLocalShift(db: Store): IpcResult {
  if (getLocalShift(db)) saveLocalShift(db, null);
  return { success: true };
}
