/**
 * A practice terminal of Kaspi. It speaks HTTPS with its own certificate, and its tokens expire. One request
 * starts an operation, further requests ask for its status.
 */
import { randomUUID } from 'node:crypto';
import { createServer } from 'node:https';
import { localDay } from '../../../app/renderer/pos/lib/format.ts';
import { selfSignedCertificate } from '../../certificate.ts';
import { type Answer, htmlAnswer, jsonAnswer } from '../../http.ts';
import { createTerminalOperations, type Deal } from './desk.ts';
import { createTerminalDevice } from './terminal-device.ts';
import { openTerminalPort } from './terminal-port.ts';

const TOKEN_LIFE_MS = 24 * 3600_000;
const TERMINAL_ID = '70001';

/**
 * Also decides which operations are unfinished: a state with an entry here is answered with
 * "wait", and "actualize" accepts it. "lost" is listed for `keepsWaiting`.
 */
const waitingSubStatuses: Partial<Record<Deal['state'], string>> = {
  waiting: 'WaitUser',
  pin: 'WaitForPinCode',
  scan: 'WaitForQrConfirmation',
  lost: 'WaitUser',
};
const failureMessages: Partial<Record<Deal['state'], string>> = {
  decline: 'Недостаточно средств',
  'walk-away': 'Время ожидания истекло',
};

/**
 * Turns the state of a deal into the status that the till polls. A tag made by `begin` has 13
 * digits, few enough for a number to hold exactly.
 */
function dealStatus({ tag, kind, number, state, way }: Deal): object {
  // The answer to the start contains this id as text, the status contains it as a number.
  const processId = Number(tag);
  if (waitingSubStatuses[state]) return { processId, status: 'wait', subStatus: waitingSubStatuses[state] };
  if (state === 'bank-silent') return { processId, status: 'unknown', message: 'Банк не ответил' };
  // Every state except a payment by card or QR has failed by this point, because the waiting
  // states and "bank-silent" have returned above.
  if (state !== 'card' && state !== 'qr') {
    return {
      processId,
      status: 'fail',
      subStatus: 'ProcessCancelled',
      message: failureMessages[state] ?? 'Операция отменена',
    };
  }
  const subStatus = way === 'qr' ? 'QrTransactionSuccess' : 'CardTransactionSuccess';
  // A refund needs `number`. A card payment returns it as `rrn`, every other operation as `orderNumber`.
  const [orderNumber, rrn] =
    way === 'card' && kind === 'payment' ? [`ORD-${number}`, number] : [number, `RRN-${number}`];
  // For the number 701234567890, a card payment has `orderNumber` "ORD-701234567890" and the bare
  // number as `rrn`. A QR payment has the bare number as `orderNumber` and no `rrn`.
  const chequeInfo = { method: way, orderNumber, ...(way === 'card' && { rrn }) };
  return { processId, status: 'success', subStatus, transactionId: `T-${number}`, chequeInfo };
}

export async function createKaspi() {
  const operations = createTerminalOperations(7);
  /** Real terminals differ in these points. */
  const manners = {
    refusalsInData: false,
    expiryAsHtml: false,
    allowsRegistration: true,
    /** A renewal brings no new refresh token. The old one stays valid. */
    keepsRefreshToken: false,
    /** An operation that a power cut has ended keeps the status "wait" for ever. */
    keepsWaiting: false,
  };
  // There is only one registration, so a second till that registers replaces the first. It is
  // undefined until the first `issue`.
  let registration: { name: string; accessToken: string; refreshToken: string; end: number } | undefined;

  const successAnswer = (data: object) => jsonAnswer({ statusCode: 0, errorText: '', data });
  const refusal = (statusCode: number, errorText: string) =>
    jsonAnswer({ statusCode, errorText, data: manners.refusalsInData ? { message: errorText } : null });
  // Expiry has two forms: an HTML page with HTTP status 403, or JSON with the code 999 in its
  // body.
  const expiredAnswer = () =>
    manners.expiryAsHtml ? htmlAnswer('<h1>403 Forbidden</h1>', 403) : refusal(999, 'Session expires');

  /**
   * Issues new tokens. The old tokens immediately stop working, as when another till registers or renews its
   * tokens.
   */
  function issue(name: string, lifeMs = TOKEN_LIFE_MS) {
    // One moment gives both the limit checked in `handleRequest` and the local time, to the
    // second, that the till receives.
    const end = new Date(Date.now() + lifeMs);
    const tokens = { accessToken: `A-${randomUUID()}`, refreshToken: `R-${randomUUID()}` };
    registration = { name, ...tokens, end: end.getTime() };
    return { ...tokens, expirationDate: `${localDay(end)} ${end.toTimeString().slice(0, 8)}` };
  }

  function renew(name: string, oldRefreshToken: string): object {
    const { refreshToken, ...answer } = issue(name);
    if (!manners.keepsRefreshToken) return { refreshToken, ...answer };
    // `issue` has just replaced the registration, so it exists, but with a new refresh token that
    // the till is not told about. Without this line the till's next renewal would fail.
    registration!.refreshToken = oldRefreshToken;
    return answer;
  }

  function startOperation(kind: Deal['kind'], query: URLSearchParams): Answer {
    const amount = Number(query.get('amount'));
    const paymentNumber = query.get('transactionId') ?? undefined;
    // A missing amount becomes 0 and is refused here, as are fractions such as 12.5.
    if (!Number.isInteger(amount) || amount <= 0) return refusal(108, 'Bad amount');
    const way = query.get('method') === 'qr' ? 'qr' : 'card';
    // Without a `transactionId`, the empty number matches no payment, so the paid sum is 0 and the
    // refund is refused.
    if (kind === 'refund' && !operations.mayRefund(paymentNumber ?? '', amount, way))
      return refusal(104, 'Transaction not found');
    // Answers at once, without awaiting `deal.ended`; the till then polls with this `processId`.
    // No tag is passed, so `begin` makes one by putting "1" before the number.
    const deal = operations.begin(kind, amount, { of: paymentNumber });
    return deal ? successAnswer({ processId: deal.tag }) : refusal(107, 'Operation in progress');
  }

  function updateAndAnswerStatus(query: URLSearchParams, asksBank: boolean): Answer {
    const deal = operations.deals.findLast(({ tag }) => tag === query.get('processId'));
    // After a power cut the operation is unknown, unless `keepsWaiting` leaves it at "wait".
    if (!deal || (deal.state === 'lost' && !manners.keepsWaiting)) return refusal(101, 'Process not found');
    // The money was already recorded as a card operation when the bank went silent, so only the
    // state changes here. The same request then answers with success. An operation that is still
    // waiting just reports its status, and a finished one is refused.
    if (asksBank && deal.state === 'bank-silent') deal.state = 'card';
    else if (asksBank && !waitingSubStatuses[deal.state]) return refusal(103, 'Status is final');
    return successAnswer(dealStatus(deal));
  }

  function handleRequest({ pathname, searchParams: query }: URL, token: unknown): Answer {
    const name = query.get('name') ?? '';
    // Comes before the token check, because a till that registers has no token yet.
    if (pathname === '/v2/register') {
      return manners.allowsRegistration
        ? successAnswer(issue(name))
        : refusal(999, 'Registration is not completed');
    }
    const isValid =
      registration !== undefined && token === registration.accessToken && Date.now() < registration.end;
    // A renewal may come without an access token, but if it sends an invalid one, it gets the
    // expiry answer like any other request.
    if (!isValid && (token || pathname !== '/v2/revoke')) return expiredAnswer();
    switch (pathname) {
      case '/v2/revoke':
        // Before any registration the name is compared with undefined and never matches, so the
        // refresh token is not read.
        return name === registration?.name && query.get('refreshToken') === registration.refreshToken
          ? successAnswer(renew(name, registration.refreshToken))
          : refusal(999, 'Bad refresh token');
      case '/v2/deviceinfo':
        return successAnswer({ terminalId: TERMINAL_ID, serialNum: 'PRACTICE-1' });
      case '/v2/payment':
        return startOperation('payment', query);
      case '/v2/refund':
        return startOperation('refund', query);
      case '/v2/status':
      case '/v2/actualize':
        return updateAndAnswerStatus(query, pathname === '/v2/actualize');
      default:
        return htmlAnswer('<h1>404 Not Found</h1>', 404);
    }
  }

  const terminalPort = await openTerminalPort(
    createServer(selfSignedCertificate()),
    async ({ url = '/', headers }) => {
      // The request holds only a path and query, so `URL` needs a base; its host is not used. Node
      // gives header names in lower case, hence `accesstoken`.
      const address = new URL(url, 'https://terminal');
      return { path: address.pathname, handle: async () => handleRequest(address, headers.accesstoken) };
    },
  );

  return {
    ...createTerminalDevice('Kaspi', operations, terminalPort, ['/v2/payment', '/v2/refund']),
    terminalId: TERMINAL_ID,
    manners,
    issue,
    // Ends only the access token. The refresh token stays valid, so the till can renew by
    // `/v2/revoke` without an access token.
    expireToken() {
      if (registration) registration.end = 0;
    },
  };
}
