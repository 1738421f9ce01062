import type { DevTools } from './devtools.ts';
import { SILENCE_MS } from './navigation.ts';
import type { FailedLoad } from './shell.ts';

interface BrokenPageDeps {
  tools: Pick<DevTools, 'on' | 'send'>;
  sessionId: string;
  mainFrame: string;
  /** Asks the page that is shown whether it is one to work with. */
  isAlive(): Promise<boolean>;
  reportFailedLoad(load: FailedLoad): void;
}

/** How long a page that is written out may take to come to life, while its pictures keep it from being whole. */
const PAGE_START_MS = 3000;

/**
 * A line that breaks or falls silent while a server's page comes in leaves half a page, or one whose scripts are
 * missing; a hotel or a proxy sends a page of its own. None of them takes a key or shows a way back: such a load
 * failed, though the browser says nothing of it.
 */
export function watchBrokenPages({ tools, sessionId, mainFrame, isAlive, reportFailedLoad }: BrokenPageDeps) {
  let url = '';
  let loaderId = '';
  let isLoading = false;
  /** The page that is shown has not yet given its sign of life. */
  let isUnchecked = false;
  /** Its document and scripts that are still on their way. */
  const missingParts = new Set<string>();
  let silenceTimer: NodeJS.Timeout | undefined;
  let checkTimer: NodeJS.Timeout | undefined;

  function restartSilenceTimer(): void {
    clearTimeout(silenceTimer);
    if (!isLoading) return;
    // With all its own parts there, it may still wait for a stranger's script.
    silenceTimer = setTimeout(
      () => (missingParts.size > 0 ? failLoad('TimedOut') : checkPage()),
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

  async function checkPage(): Promise<void> {
    const checkedId = loaderId;
    // A page that can't be asked has gone, or is going.
    const alive = await isAlive().catch(() => true);
    if (!isUnchecked || loaderId !== checkedId) return;
    isUnchecked = false;
    if (alive) endLoad();
    else failLoad('Lifeless', 'This is not the page that was asked for');
  }

  function checkPageSoon(): void {
    clearTimeout(checkTimer);
    if (isUnchecked) checkTimer = setTimeout(checkPage, PAGE_START_MS).unref();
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
      // The next page is on its way: this one need not become whole. But it stays if that one is refused.
      endLoad();
      checkPageSoon();
    }
    if (isLoading && type === 'Script' && addressOrigin(request.url) === addressOrigin(url))
      missingParts.add(requestId);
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
    // The browser calls half a page cancelled.
    if (missingParts.has(requestId) && (!canceled || requestId === loaderId)) failLoad(errorText);
  });
  tools.on('Page.domContentEventFired', sessionId, checkPageSoon);
  tools.on('Page.loadEventFired', sessionId, () => {
    if (!isLoading) return;
    endLoad();
    void checkPage();
  });

  return {
    start: () => tools.send('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0 }, sessionId),
  };
}

function addressOrigin(address: string): string | null {
  return URL.parse(address)?.origin ?? null;
}
