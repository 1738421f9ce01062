import { byId, make } from '../lib/elements.ts';

const steps = ['step1', 'stepCode', 'step2'] as const;
type Step = (typeof steps)[number];

export const fields = {
  server: byId<HTMLInputElement>('serverUrl'),
  shopCode: byId<HTMLInputElement>('shopCode'),
  token: byId<HTMLInputElement>('token'),
};

/** The token that the page filled in, and the address of the server that gave it. */
let kept: { serverUrl: string; token: string; isFilledIn: boolean } | null = null;

const plain = (address: string) => address.trim().replace(/\/+$/, '');

/** Anybody can type an address here: the kept token leaves its field while that names another server. */
export function guardKeptToken(): void {
  if (!kept) return;
  const isItsServer = plain(fields.server.value) === plain(kept.serverUrl);
  if (kept.isFilledIn && !isItsServer) {
    fields.token.value = '';
    kept.isFilledIn = false;
  } else if (isItsServer && !kept.isFilledIn && !fields.token.value) {
    fields.token.value = kept.token;
    kept.isFilledIn = true;
  }
}

export function fillFields(serverUrl: string, shopCode: string, token: string): void {
  if (serverUrl) fields.server.value = serverUrl;
  if (shopCode) fields.shopCode.value = shopCode;
  if (!token) return;
  fields.token.value = token;
  kept = { serverUrl, token, isFilledIn: true };
}

export function showOnly(step: Step): void {
  for (const id of steps) byId(id).hidden = id !== step;
}

export function isShown(step: Step): boolean {
  return !byId(step).hidden;
}

export type StatusKind = 'success' | 'error' | 'loading' | '';

/** The status line of a step; without a kind it is empty. */
export function showStatus(id: 'status1' | 'statusCode' | 'status2', kind: StatusKind, text = ''): void {
  const line = byId(id);
  line.className = `status ${kind}`;
  line.replaceChildren(
    ...(kind === 'loading' ? [make('span', { className: 'spinner' })] : []),
    ...(kind ? [make('span', {}, text)] : []),
  );
}
