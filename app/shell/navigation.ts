import type { Protocol } from 'devtools-protocol';
import type { Order } from './devtools.ts';
import { type HiddenQuery, hideQuery, repeatsQuery, uncached } from './hidden-query.ts';
import type { WindowEvents } from './shell.ts';

type PausedRequest = Protocol.Fetch.RequestPausedEvent;

interface Surroundings {
  mainFrame: string;
  /** Whether a document of this address may stand in the window. */
  mayOpen(address: string): boolean;
  order: Order;
  emit<Name extends 'navigate' | 'load-failed'>(name: Name, ...args: WindowEvents[Name]): void;
}

/** The way of one document through all its redirects. */
interface Trip {
  id: string | undefined;
  firstUrl: string;
  query: string;
  silence?: NodeJS.Timeout;
}

/** A server that takes the connection and then says nothing must not hold the cashier for minutes. */
export const SILENCE_MS = 20_000;

const REDIRECTS = [301, 302, 303, 307, 308];

/** Sees every document before it is asked for and before it is shown. */
export function watchNavigation({ mainFrame, mayOpen, order, emit }: Surroundings) {
  /** What the host itself asked for, or a redirect that repeats its query, until the request has gone out. */
  let expected: HiddenQuery | null = null;
  /** The latest one: a trip that a later one replaced can't fail any more. */
  let trip: Trip | null = null;

  function endTrip(): void {
    clearTimeout(trip?.silence);
    trip = null;
  }

  function fail(code: string, text = ''): void {
    const url = trip?.firstUrl;
    endTrip();
    if (url) emit('load-failed', { url, code, text });
  }

  /** A page's own reload has no limit: the cashier may have stopped it, and be selling on. */
  function startTrip(id: Trip['id'], firstUrl: string, fromHost: HiddenQuery | null): void {
    endTrip();
    trip = { id, firstUrl, query: fromHost?.query ?? '' };
    if (!fromHost) return;
    trip.silence = setTimeout(() => {
      void order('Page.stopLoading');
      fail('TimedOut', 'The server took the request and said nothing');
    }, SILENCE_MS).unref();
  }

  function isCancelled(url: string): boolean {
    let cancelled = false;
    emit('navigate', {
      url,
      cancel: () => {
        cancelled = true;
      },
    });
    return cancelled;
  }

  function ask({ requestId, networkId, redirectedRequestId, request }: PausedRequest): void {
    const hidden = request.url === expected?.shownUrl ? expected : null;
    if (hidden) expected = null;
    const goesOn = trip !== null && trip.id === networkId;
    const fromHost = hidden && !goesOn;
    if ((!fromHost && isCancelled(request.url)) || !mayOpen(request.url)) {
      if (goesOn) endTrip();
      // "No content" leaves the present page where it is.
      void order('Fetch.fulfillRequest', { requestId, responseCode: 204 });
      return;
    }
    const query = hidden?.query ?? '';
    if (!goesOn && !redirectedRequestId) startTrip(networkId, request.url, hidden);
    const isServers = /^http/.test(request.url);
    void order('Fetch.continueRequest', { requestId, ...(isServers && uncached(request, query)) });
  }

  function answer(paused: PausedRequest): void {
    const { requestId, networkId, request, responseStatusCode: status = 0, responseHeaders = [] } = paused;
    // "Aborted" keeps the present page on the screen in place of the browser's own error page.
    const drop = () => void order('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    if (!trip || trip.id !== networkId) {
      // The very first page was asked for before anybody watched.
      if (request.url.startsWith('file:') && status === 200)
        void order('Fetch.continueRequest', { requestId });
      else drop();
      return;
    }
    const location = REDIRECTS.includes(status) ? header(paused, 'location') : '';
    const target = location ? URL.parse(location, request.url) : null;
    const trouble =
      paused.responseErrorReason ?? (target ? !mayOpen(target.href) && 'Foreign' : noPage(paused));
    if (trouble) {
      drop();
      if (trouble === 'Aborted') endTrip();
      else fail(trouble);
    } else if (target && repeatsQuery(target, trip.query)) {
      expected = hideQuery(target.href);
      const others = responseHeaders.filter(({ name }) => name.toLowerCase() !== 'location');
      const headers = [...others, { name: 'Location', value: expected.shownUrl }];
      void order('Fetch.fulfillRequest', {
        requestId,
        responseCode: status,
        responseHeaders: headers,
        body: '',
      });
    } else {
      if (!target) endTrip();
      void order('Fetch.continueRequest', { requestId });
    }
  }

  return {
    /** Notes a load that the host starts now, and answers the address that the browser is to open. */
    begin(url: string): string {
      endTrip();
      expected = hideQuery(url);
      return expected.shownUrl;
    },

    paused(request: PausedRequest): void {
      const answered = request.responseErrorReason !== undefined || request.responseStatusCode !== undefined;
      if (request.frameId !== mainFrame)
        void order('Fetch.continueRequest', { requestId: request.requestId });
      else if (answered) answer(request);
      else ask(request);
    },
  };
}

function header({ responseHeaders }: PausedRequest, wanted: string): string {
  return responseHeaders?.find(({ name }) => name.toLowerCase() === wanted)?.value ?? '';
}

/** An error page has no way back for the cashier; after an empty answer or a download she would wait for ever. */
function noPage(answer: PausedRequest): string | false {
  const status = answer.responseStatusCode;
  if (status !== 200 && status !== 304) return `HTTP ${status}`;
  const type = header(answer, 'content-type');
  return type !== '' && !/html/i.test(type) && 'NoPage';
}
