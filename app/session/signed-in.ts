import type { HostState, SignedIn } from '../host.ts';

/** The one way to change who is signed in; for every other room these facts are read-only. */
export function setSignedIn(state: HostState, change: Partial<SignedIn>): void {
  Object.assign(state, change);
}
