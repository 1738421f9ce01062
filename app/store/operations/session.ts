import type { SessionRow } from '../../records/people.ts';
import type { IpcResult } from '../../records/result.ts';
import type { Store } from '../store.ts';

export function saveSession(_db: Store, _session: SessionRow): IpcResult {
  throw new Error('not built');
}

export function getSession(_db: Store): SessionRow | null {
  throw new Error('not built');
}

export function clearSession(_db: Store): IpcResult {
  throw new Error('not built');
}
