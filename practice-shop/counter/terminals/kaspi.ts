/** A Kaspi terminal: HTTPS with a certificate of its own, tokens that run out, a start and then its status. */
import { randomUUID } from 'node:crypto';
import { createServer } from 'node:https';
import { localDay } from '../../../app/renderer/pos/lib/format.ts';
import { selfSignedCertificate } from '../../certificate.ts';
import { type Answer, html, json } from '../../http.ts';
import { createDesk, type Deal } from './desk.ts';
import { asDevice } from './device.ts';
import { openLine } from './line.ts';

const TOKEN_LIFE_MS = 24 * 3600_000;
const TERMINAL_ID = '70001';

const waiting: Partial<Record<Deal['state'], string>> = {
  waiting: 'WaitUser',
  pin: 'WaitForPinCode',
  scan: 'WaitForQrConfirmation',
  lost: 'WaitUser',
};
const failures: Partial<Record<Deal['state'], string>> = {
  decline: 'Недостаточно средств',
  'walk-away': 'Время ожидания истекло',
};

function stateOf({ tag, kind, number, state, way }: Deal): object {
  // The start gives it as a text.
  const processId = Number(tag);
  if (waiting[state]) return { processId, status: 'wait', subStatus: waiting[state] };
  if (state === 'bank-silent') return { processId, status: 'unknown', message: 'Банк не ответил' };
  if (state !== 'card' && state !== 'qr') {
    return {
      processId,
      status: 'fail',
      subStatus: 'ProcessCancelled',
      message: failures[state] ?? 'Операция отменена',
    };
  }
  const subStatus = way === 'qr' ? 'QrTransactionSuccess' : 'CardTransactionSuccess';
  // Only a payment by card is found by its RRN again, and anything else by its order.
  const [orderNumber, rrn] =
    way === 'card' && kind === 'payment' ? [`ORD-${number}`, number] : [number, `RRN-${number}`];
  const chequeInfo = { method: way, orderNumber, ...(way === 'card' && { rrn }) };
  return { processId, status: 'success', subStatus, transactionId: `T-${number}`, chequeInfo };
}

export async function createKaspi() {
  const desk = createDesk(7);
  /** Real ones differ in these. */
  const manners = {
    refusalsInData: false,
    expiryAsHtml: false,
    allowsRegistration: true,
    /** What a power cut has ended stands as "wait" for ever. */
    keepsWaiting: false,
  };
  let pair: { name: string; accessToken: string; refreshToken: string; end: number } | undefined;

  const answer = (data: object) => json({ statusCode: 0, errorText: '', data });
  const refusal = (statusCode: number, errorText: string) =>
    json({ statusCode, errorText, data: manners.refusalsInData ? { message: errorText } : null });
  const expired = () =>
    manners.expiryAsHtml ? html('<h1>403 Forbidden</h1>', 403) : refusal(999, 'Session expires');

  /** Voids the pair before at once, as when another till registers or renews. */
  function issue(name: string, lifeMs = TOKEN_LIFE_MS) {
    const end = new Date(Date.now() + lifeMs);
    const tokens = { accessToken: `A-${randomUUID()}`, refreshToken: `R-${randomUUID()}` };
    pair = { name, ...tokens, end: end.getTime() };
    return { ...tokens, expirationDate: `${localDay(end)} ${end.toTimeString().slice(0, 8)}` };
  }

  function start(kind: Deal['kind'], query: URLSearchParams): Answer {
    const amount = Number(query.get('amount'));
    const of = query.get('transactionId') ?? undefined;
    if (!Number.isInteger(amount) || amount <= 0) return refusal(108, 'Bad amount');
    const way = query.get('method') === 'qr' ? 'qr' : 'card';
    if (kind === 'refund' && !desk.mayRefund(of ?? '', amount, way))
      return refusal(104, 'Transaction not found');
    const deal = desk.begin(kind, amount, { of });
    return deal ? answer({ processId: deal.tag }) : refusal(107, 'Operation in progress');
  }

  function ask(query: URLSearchParams, asksBank: boolean): Answer {
    const deal = desk.deals.findLast(({ tag }) => tag === query.get('processId'));
    if (!deal || (deal.state === 'lost' && !manners.keepsWaiting)) return refusal(101, 'Process not found');
    if (asksBank && deal.state === 'bank-silent') deal.state = 'card';
    else if (asksBank && !waiting[deal.state]) return refusal(103, 'Status is final');
    return answer(stateOf(deal));
  }

  function handle({ pathname, searchParams: query }: URL, token: unknown): Answer {
    const name = query.get('name') ?? '';
    if (pathname === '/v2/register') {
      return manners.allowsRegistration ? answer(issue(name)) : refusal(999, 'Registration is not completed');
    }
    const isValid = pair !== undefined && token === pair.accessToken && Date.now() < pair.end;
    if (!isValid && (token || pathname !== '/v2/revoke')) return expired();
    switch (pathname) {
      case '/v2/revoke':
        return name === pair?.name && query.get('refreshToken') === pair.refreshToken
          ? answer(issue(name))
          : refusal(999, 'Bad refresh token');
      case '/v2/deviceinfo':
        return answer({ terminalId: TERMINAL_ID, serialNum: 'PRACTICE-1' });
      case '/v2/payment':
        return start('payment', query);
      case '/v2/refund':
        return start('refund', query);
      case '/v2/status':
      case '/v2/actualize':
        return ask(query, pathname === '/v2/actualize');
      default:
        return html('<h1>404 Not Found</h1>', 404);
    }
  }

  const line = await openLine(createServer(selfSignedCertificate()), async ({ url = '/', headers }) => {
    const address = new URL(url, 'https://terminal');
    return { path: address.pathname, handle: async () => handle(address, headers.accesstoken) };
  });

  return {
    ...asDevice('Kaspi', desk, line, ['/v2/payment', '/v2/refund']),
    terminalId: TERMINAL_ID,
    manners,
    issue,
    expireToken() {
      if (pair) pair.end = 0;
    },
  };
}
