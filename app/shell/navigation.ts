import type { Protocol } from 'devtools-protocol';
import type { TryCommand } from './devtools.ts';
import { type HiddenQuery, hideQuery, repeatsQueryValue, requestWithQuery } from './hidden-query.ts';
import type { WindowEvents } from './shell.ts';

type PausedRequest = Protocol.Fetch.RequestPausedEvent;

interface NavigationDeps {
  mainFrame: string;
  /**
   * Whether the main window may show this address. It shows only the till's own pages
   * and those of the shop's server.
   */
  mayOpen(address: string): boolean;
  tryCommand: TryCommand;
  emit<Name extends 'navigate' | 'load-failed'>(name: Name, ...args: WindowEvents[Name]): void;
}

/** The load of one document, with all its redirects. */
interface DocumentLoad {
  id: string | undefined;
  firstUrl: string;
  query: string;
  silence?: NodeJS.Timeout;
}

/**
 * How long a load may wait without any data. Otherwise a silent server could keep
 * the cashier waiting for minutes.
 */
export const SILENCE_MS = 20_000;

const REDIRECTS = [301, 302, 303, 307, 308];

/** Checks every document of the main window before it is requested and before it is shown. */
export function watchNavigation({ mainFrame, mayOpen, tryCommand, emit }: NavigationDeps) {
  /**
   * The query for the next request to `shownUrl`. It is set when the host starts a load, or when a redirect
   * repeats the query, and becomes null with that request.
   */
  let expectedQuery: HiddenQuery | null = null;
  /** The latest load. Older ones have been replaced, so they can't fail any more. */
  let currentLoad: DocumentLoad | null = null;

  function endLoad(): void {
    clearTimeout(currentLoad?.silence);
    currentLoad = null;
  }

  function failLoad(code: string, text = ''): void {
    const url = currentLoad?.firstUrl;
    endLoad();
    if (url) emit('load-failed', { url, code, text });
  }

  /**
   * Only loads that the host has started have a time limit. If a page reloads itself, the cashier may stop
   * that and go on selling. A failed load could then open another page in the middle of a sale.
   */
  function startLoad(id: DocumentLoad['id'], firstUrl: string, fromHost: HiddenQuery | null): void {
    endLoad();
    currentLoad = { id, firstUrl, query: fromHost?.query ?? '' };
    if (!fromHost) return;
    currentLoad.silence = setTimeout(() => {
      void tryCommand('Page.stopLoading');
      failLoad('TimedOut', 'The server took the request and said nothing');
    }, SILENCE_MS).unref();
  }

  function letHostCancel(url: string): boolean {
    let cancelled = false;
    emit('navigate', {
      url,
      cancel: () => {
        cancelled = true;
      },
    });
    return cancelled;
  }

  function handleRequest({ requestId, networkId, redirectedRequestId, request }: PausedRequest): void {
    const hidden = request.url === expectedQuery?.shownUrl ? expectedQuery : null;
    if (hidden) expectedQuery = null;
    const isSameLoad = currentLoad !== null && currentLoad.id === networkId;
    const fromHost = hidden && !isSameLoad;
    if ((!fromHost && letHostCancel(request.url)) || !mayOpen(request.url)) {
      if (isSameLoad) endLoad();
      // The status "no content" keeps the current page on the screen.
      void tryCommand('Fetch.fulfillRequest', { requestId, responseCode: 204 });
      return;
    }
    const query = hidden?.query ?? '';
    if (!isSameLoad && !redirectedRequestId) startLoad(networkId, request.url, hidden);
    const isWebAddress = /^http/.test(request.url);
    void tryCommand('Fetch.continueRequest', {
      requestId,
      ...(isWebAddress && requestWithQuery(request, query)),
    });
  }

  function handleResponse(paused: PausedRequest): void {
    const { requestId, networkId, request, responseStatusCode: status = 0, responseHeaders = [] } = paused;
    // With "Aborted" the current page stays on the screen. Otherwise the browser
    // would show its own error page.
    const abortRequest = () => void tryCommand('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    if (!currentLoad || currentLoad.id !== networkId) {
      // The very first page was requested before the till began to watch, so it has no `currentLoad`.
      if (request.url.startsWith('file:') && status === 200)
        void tryCommand('Fetch.continueRequest', { requestId });
      else abortRequest();
      return;
    }
    const location = REDIRECTS.includes(status) ? headerValue(paused, 'location') : '';
    const target = location ? URL.parse(location, request.url) : null;
    const problem =
      paused.responseErrorReason ?? (target ? !mayOpen(target.href) && 'Foreign' : responseProblem(paused));
    if (problem) {
      abortRequest();
      if (problem === 'Aborted') endLoad();
      else failLoad(problem);
    } else if (target && repeatsQueryValue(target, currentLoad.query)) {
      expectedQuery = hideQuery(target.href);
      const others = responseHeaders.filter(({ name }) => name.toLowerCase() !== 'location');
      const headers = [...others, { name: 'Location', value: expectedQuery.shownUrl }];
      void tryCommand('Fetch.fulfillRequest', {
        requestId,
        responseCode: status,
        responseHeaders: headers,
        body: '',
      });
    } else {
      if (!target) endLoad();
      void tryCommand('Fetch.continueRequest', { requestId });
    }
  }

  return {
    /** Notes a load that the host starts now. Returns the address for the browser, without the query. */
    beginLoad(url: string): string {
      endLoad();
      expectedQuery = hideQuery(url);
      return expectedQuery.shownUrl;
    },

    handlePausedRequest(request: PausedRequest): void {
      const answered = request.responseErrorReason !== undefined || request.responseStatusCode !== undefined;
      if (request.frameId !== mainFrame)
        void tryCommand('Fetch.continueRequest', { requestId: request.requestId });
      else if (answered) handleResponse(request);
      else handleRequest(request);
    },
  };
}

function headerValue({ responseHeaders }: PausedRequest, wanted: string): string {
  return responseHeaders?.find(({ name }) => name.toLowerCase() === wanted)?.value ?? '';
}

/**
 * Returns why the main window can't show an answer, or false if it can. The cashier could not leave an error
 * page. After an empty answer or a download, the cashier would wait for ever.
 */
function responseProblem(answer: PausedRequest): string | false {
  const status = answer.responseStatusCode;
  if (status !== 200 && status !== 304) return `HTTP ${status}`;
  const type = headerValue(answer, 'content-type');
  return type !== '' && !/html/i.test(type) && 'NoPage';
}
