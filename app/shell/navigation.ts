import type { Protocol } from 'devtools-protocol';
import type { Order } from './devtools.ts';
import type { WindowEvents } from './shell.ts';

type PausedRequest = Protocol.Fetch.RequestPausedEvent;

interface Surroundings {
  mainFrame: string;
  /** File addresses below these may open in the window. */
  folders: string[];
  order: Order;
  emit<Name extends 'navigate' | 'load-failed'>(name: Name, ...args: WindowEvents[Name]): void;
}

/** A server that takes the connection and then says nothing must not hold the cashier for minutes. */
export const SILENCE_MS = 20_000;

/** Sees every document before it is asked for and before it is shown. */
export function watchNavigation({ mainFrame, folders, order, emit }: Surroundings) {
  /** What the host itself asked for, until its request has gone out. */
  let expected: { shownUrl: string; query: string } | null = null;
  /** Counts the host's loads: one that a later one replaced can't fail any more. */
  let loads = 0;
  /** The requests that are out, each with the load that was the latest when it went. */
  const out = new Map<string, number>();

  function ask({ requestId, request }: PausedRequest): void {
    let cancelled = false;
    let query = '';
    if (request.url === expected?.shownUrl) {
      query = expected.query;
      expected = null;
    } else {
      emit('navigate', {
        url: request.url,
        cancel: () => {
          cancelled = true;
        },
      });
    }
    const foreign =
      request.url.startsWith('file:') && !folders.some((folder) => request.url.startsWith(folder));
    if (cancelled || foreign) {
      // "No content" leaves the present page where it is.
      void order('Fetch.fulfillRequest', { requestId, responseCode: 204 });
      return;
    }
    out.set(requestId, loads);
    void order('Fetch.continueRequest', { requestId, ...(query && withQuery(request, query)) });
  }

  function answer({
    requestId,
    request,
    responseErrorReason: reason,
    responseStatusCode,
  }: PausedRequest): void {
    const replaced = out.get(requestId) !== loads;
    out.delete(requestId);
    // The error page of a proxy before the server has no way back for the cashier: that load failed, too.
    if (!reason && responseStatusCode! < 500) {
      void order('Fetch.continueRequest', { requestId });
      return;
    }
    // "Aborted" keeps the present page on the screen in place of the browser's own error page.
    void order('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    if (replaced || reason === 'Aborted') return;
    emit('load-failed', { url: request.url, code: reason ?? `HTTP ${responseStatusCode}`, text: '' });
  }

  return {
    /**
     * Notes a load that the host starts now. The browser is to open `shownUrl`; the query joins it on its way
     * to the server.
     */
    begin(url: string): { shownUrl: string; isWanted: () => boolean } {
      const mine = ++loads;
      const shownUrl = url.split(/[?#]/)[0]!;
      expected = { shownUrl, query: new URL(url).search };
      const timer = setTimeout(() => {
        if (mine !== loads || ![...out.values()].includes(mine)) return;
        loads++;
        void order('Page.stopLoading');
        emit('load-failed', { url, code: 'TimedOut', text: 'The server took the request and said nothing' });
      }, SILENCE_MS);
      timer.unref();
      return { shownUrl, isWanted: () => mine === loads };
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

/**
 * A query of the host holds the cashier's session, and the browser writes every address that it knows to its
 * files: in the history, and with the answer in the cache. `If-Range` keeps it from the cache; without a range
 * it says nothing to a server.
 */
function withQuery({ url, headers }: PausedRequest['request'], query: string) {
  const all = Object.entries({ ...headers, 'If-Range': '"none"' });
  return { url: url + query, headers: all.map(([name, value]) => ({ name, value })) };
}
