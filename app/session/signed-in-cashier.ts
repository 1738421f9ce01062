import type { HostState, SignedInCashier } from '../host.ts';

/** The one way to change who is signed in; for every other room these facts are read-only. */
export function updateSignedInCashier(state: HostState, change: Partial<SignedInCashier>): void {
  Object.assign(state, change);
}
