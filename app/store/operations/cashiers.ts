import type { AdminAuth, AdminAuthLog, Cashier } from '../../records/people.ts';
import type { IpcResult } from '../../records/result.ts';
import type { Store } from '../store.ts';

export function syncCashiers(_db: Store, _cashiers: Cashier[]): IpcResult & { count: number } {
  throw new Error('not built');
}

/** Those who may sign in at the till; administrators are not among them. */
export function getCashiers(_db: Store): Cashier[] {
  throw new Error('not built');
}

export function getCashiersCount(_db: Store): number {
  throw new Error('not built');
}

export function verifyCashierPin(
  _db: Store,
  _cashierId: number,
  _pin: string,
): Promise<IpcResult & { cashier?: Cashier }> {
  throw new Error('not built');
}

/** Records every attempt for the later upload. */
export function verifyAdminPinOffline(
  _db: Store,
  _pin: string,
  _actionType: string,
  _details: unknown,
  _cashierId: number | null,
): Promise<IpcResult & Partial<AdminAuth>> {
  throw new Error('not built');
}

export function getUnsyncedAdminAuthorizations(_db: Store): AdminAuthLog[] {
  throw new Error('not built');
}

export function markAdminAuthorizationSynced(_db: Store, _localId: number): IpcResult {
  throw new Error('not built');
}
