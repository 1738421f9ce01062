import type { LocalShift, ServerShift } from '../../records/people.ts';
import type { IpcResult } from '../../records/result.ts';
import type { Store } from '../store.ts';

/** The open shift of this till, or null. */
export function getLocalShift(_db: Store): LocalShift | null {
  throw new Error('not built');
}

/** An open shift stays as it is and is answered. */
export function openLocalShift(
  _db: Store,
  _shift: {
    cashier_id: number | null;
    cashier_name: string;
    cash_register_id: number | null;
    opened_at: string | null;
  },
): IpcResult & { shift?: LocalShift } {
  throw new Error('not built');
}

/** Makes the local record match the server's shift; null closes it. */
export function applyServerShift(
  _db: Store,
  _shift: (Partial<ServerShift> & { id: number }) | null,
  _registerId: number | null,
): IpcResult & { shift?: LocalShift | null } {
  throw new Error('not built');
}

export function closeLocalShift(_db: Store): IpcResult {
  throw new Error('not built');
}
