import { byId, makeElement } from '../lib/elements.ts';

const stepIds = ['step1', 'stepCode', 'step2'] as const;
type StepId = (typeof stepIds)[number];

export const fields = {
  server: byId<HTMLInputElement>('serverUrl'),
  shopCode: byId<HTMLInputElement>('shopCode'),
  token: byId<HTMLInputElement>('token'),
};

/**
 * The shop's token, and the server to which it belongs. `isFilledIn` is false while it is removed from the
 * form.
 */
let keptToken: { serverUrl: string; token: string; isFilledIn: boolean } | null = null;

const withoutEndSlash = (address: string) => address.trim().replace(/\/+$/, '');

/**
 * Removes the shop's token from the form while the address field names another server, and then puts it back.
 * Otherwise anybody could type an address and have the token sent there.
 */
export function clearOrRestoreToken(): void {
  if (!keptToken) return;
  const isItsServer = withoutEndSlash(fields.server.value) === withoutEndSlash(keptToken.serverUrl);
  if (keptToken.isFilledIn && !isItsServer) {
    fields.token.value = '';
    keptToken.isFilledIn = false;
  } else if (isItsServer && !keptToken.isFilledIn && !fields.token.value) {
    fields.token.value = keptToken.token;
    keptToken.isFilledIn = true;
  }
}

export function fillFields(serverUrl: string, shopCode: string, token: string): void {
  if (serverUrl) fields.server.value = serverUrl;
  if (shopCode) fields.shopCode.value = shopCode;
  if (!token) return;
  fields.token.value = token;
  keptToken = { serverUrl, token, isFilledIn: true };
}

export function showStep(step: StepId): void {
  for (const id of stepIds) byId(id).hidden = id !== step;
}

export function isStepShown(step: StepId): boolean {
  return !byId(step).hidden;
}

export type StatusKind = 'success' | 'error' | 'loading' | '';

/** Shows the status of a step. An empty `kind` clears it. */
export function showStatus(id: 'status1' | 'statusCode' | 'status2', kind: StatusKind, text = ''): void {
  const line = byId(id);
  line.className = `status ${kind}`;
  line.replaceChildren(
    ...(kind === 'loading' ? [makeElement('span', { className: 'spinner' })] : []),
    ...(kind ? [makeElement('span', {}, text)] : []),
  );
}
