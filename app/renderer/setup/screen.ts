import { byId, makeElement } from '../lib/elements.ts';

const stepIds = ['step1', 'stepCode', 'step2'] as const;
type StepId = (typeof stepIds)[number];

export const fields = {
  server: byId<HTMLInputElement>('serverUrl'),
  shopCode: byId<HTMLInputElement>('shopCode'),
  token: byId<HTMLInputElement>('token'),
};

/** The token that the page filled in, and the address of the server that gave it. */
let keptToken: { serverUrl: string; token: string; isFilledIn: boolean } | null = null;

const withoutEndSlash = (address: string) => address.trim().replace(/\/+$/, '');

/** Anybody can type an address here: the kept token leaves its field while that names another server. */
export function guardKeptToken(): void {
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

/** The status line of a step; without a kind it is empty. */
export function showStatus(id: 'status1' | 'statusCode' | 'status2', kind: StatusKind, text = ''): void {
  const line = byId(id);
  line.className = `status ${kind}`;
  line.replaceChildren(
    ...(kind === 'loading' ? [makeElement('span', { className: 'spinner' })] : []),
    ...(kind ? [makeElement('span', {}, text)] : []),
  );
}
