import type { DevTools } from './devtools.ts';
import { SILENCE_MS } from './navigation.ts';
import type { FailedLoad } from './shell.ts';

interface BrokenPageDeps {
  tools: Pick<DevTools, 'on' | 'send'>;
  sessionId: string;
  mainFrame: string;
  /** Asks the current page whether the cashier can work with it. */
  isAlive(): Promise<boolean>;
  reportFailedLoad(load: FailedLoad): void;
}

/**
 * How long a page's scripts may take to start after its HTML has arrived. Its
 * pictures may still be loading then.
 */
const PAGE_START_MS = 3000;

/**
 * Finds pages of the server that the cashier can't work with. If the connection breaks or falls silent
 * during a load, half of the page or its scripts are missing. The network of a hotel or a proxy may send a
 * page of its own. The browser does not report these loads as failed, but the cashier can't leave such a
 * page. So they are reported here.
 */
export function watchBrokenPages({ tools, sessionId, mainFrame, isAlive, reportFailedLoad }: BrokenPageDeps) {
  let url = '';
  let loaderId = '';
  let isLoading = false;
  /** The current page has not been checked with `isAlive` yet. */
  let isUnchecked = false;
  /** The document and the scripts for selling that have not arrived completely. */
  const missingParts = new Set<string>();
  let silenceTimer: NodeJS.Timeout | undefined;
  let checkTimer: NodeJS.Timeout | undefined;

  function restartSilenceTimer(): void {
    clearTimeout(silenceTimer);
    if (!isLoading) return;
    // If the page's own parts are complete, it may still be waiting for a script of another site. So the load
    // fails only if the cashier can't work with the page.
    silenceTimer = setTimeout(
      () => (missingParts.size > 0 ? failLoad('TimedOut') : reportPageIfBroken()),
      SILENCE_MS,
    ).unref();
  }

  function endLoad(): void {
    isLoading = false;
    missingParts.clear();
    clearTimeout(silenceTimer);
    clearTimeout(checkTimer);
  }

  function failLoad(code: string, text = 'The line broke while the page came in'): void {
    endLoad();
    isUnchecked = false;
    reportFailedLoad({ url, code, text });
  }

  async function reportPageIfBroken(): Promise<void> {
    const checkedId = loaderId;
    // A page that can't be asked is being replaced by another one. That is no failure.
    const alive = await isAlive().catch(() => true);
    if (!isUnchecked || loaderId !== checkedId) return;
    isUnchecked = false;
    if (alive) endLoad();
    else failLoad('Lifeless', 'This is not the page that was asked for');
  }

  function checkPageSoon(): void {
    clearTimeout(checkTimer);
    if (isUnchecked) checkTimer = setTimeout(reportPageIfBroken, PAGE_START_MS).unref();
  }

  tools.on('Page.frameNavigated', sessionId, ({ frame }) => {
    if (frame.id !== mainFrame) return;
    endLoad();
    url = frame.url;
    loaderId = frame.loaderId;
    isLoading = url.startsWith('http');
    isUnchecked = isLoading;
    if (isLoading) missingParts.add(loaderId);
    restartSilenceTimer();
  });
  tools.on('Network.requestWillBeSent', sessionId, ({ requestId, type, frameId, request }) => {
    if (frameId !== mainFrame) return;
    if (type === 'Document') {
      // The next page is being loaded, so this page need not be complete any more. But it stays if the next
      // page is refused, so it is still checked.
      endLoad();
      checkPageSoon();
    }
    if (isLoading && type === 'Script' && isSellingScript(request.url, url)) missingParts.add(requestId);
    restartSilenceTimer();
  });
  tools.on('Network.responseReceived', sessionId, ({ requestId, type, response }) => {
    if (type !== 'Script' || !missingParts.has(requestId)) return;
    if (response.status >= 400) failLoad(`HTTP ${response.status}`, 'A script of the page was refused');
    else if (response.mimeType === 'text/html') failLoad('NoScript', 'A page came in place of a script');
  });
  tools.on('Network.dataReceived', sessionId, restartSilenceTimer);
  tools.on('Network.loadingFinished', sessionId, ({ requestId }) => {
    missingParts.delete(requestId);
    restartSilenceTimer();
  });
  tools.on('Network.loadingFailed', sessionId, ({ requestId, canceled, errorText }) => {
    // A cancelled script is no failure. But a cancelled document is a failure, because the browser also calls
    // a document cancelled if only half of it has arrived.
    if (missingParts.has(requestId) && (!canceled || requestId === loaderId)) failLoad(errorText);
  });
  tools.on('Page.domContentEventFired', sessionId, checkPageSoon);
  tools.on('Page.loadEventFired', sessionId, () => {
    if (!isLoading) return;
    endLoad();
    void reportPageIfBroken();
  });

  return {
    start: () => tools.send('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0 }, sessionId),
  };
}

/** The server's page may have other scripts, for example for statistics. The till can sell without them. */
function isSellingScript(address: string, pageAddress: string): boolean {
  const { origin, pathname = '' } = URL.parse(address) ?? {};
  return origin === URL.parse(pageAddress)?.origin && /\/pos-[^/]+$/.test(pathname);
}
