import type { HostState, SignedInCashier } from '../host.ts';

/** The only function that changes who is signed in. Other modules can only read these fields. */
export function updateSignedInCashier(state: HostState, change: Partial<SignedInCashier>): void {
  Object.assign(state, change);
}
