import type { DevTools } from './devtools.ts';
import { SILENCE_MS } from './navigation.ts';
import type { FailedLoad } from './shell.ts';

interface Surroundings {
  tools: Pick<DevTools, 'on' | 'send'>;
  sessionId: string;
  mainFrame: string;
  loadFailed(load: FailedLoad): void;
}

/**
 * A line that breaks or falls silent while a server's page comes in leaves half a page, or one whose scripts are
 * missing. It takes no key and shows no way back: such a load failed, though the browser says nothing of it.
 */
export function watchBrokenPages({ tools, sessionId, mainFrame, loadFailed }: Surroundings) {
  let url = '';
  let page = '';
  let isComing = false;
  /** Its document and scripts that are still on their way. */
  const needed = new Set<string>();
  let silence: NodeJS.Timeout | undefined;

  function heard(): void {
    clearTimeout(silence);
    if (needed.size === 0) return;
    silence = setTimeout(() => fail('TimedOut'), SILENCE_MS);
    silence.unref();
  }

  function end(): void {
    isComing = false;
    needed.clear();
    clearTimeout(silence);
  }

  function fail(code: string): void {
    end();
    loadFailed({ url, code, text: 'The line broke while the page came in' });
  }

  tools.on('Page.frameNavigated', sessionId, ({ frame }) => {
    if (frame.id !== mainFrame) return;
    end();
    url = frame.url;
    page = frame.loaderId;
    isComing = url.startsWith('http');
    if (isComing) needed.add(page);
    heard();
  });
  tools.on('Network.requestWillBeSent', sessionId, ({ requestId, type, frameId, request }) => {
    if (frameId !== mainFrame) return;
    // The next page is on its way: this one need not become whole.
    if (type === 'Document') end();
    if (isComing && type === 'Script' && originOf(request.url) === originOf(url)) needed.add(requestId);
    heard();
  });
  tools.on('Network.dataReceived', sessionId, heard);
  tools.on('Network.loadingFinished', sessionId, ({ requestId }) => {
    needed.delete(requestId);
    heard();
  });
  tools.on('Network.loadingFailed', sessionId, ({ requestId, canceled, errorText }) => {
    // The browser calls half a page cancelled.
    if (needed.has(requestId) && (!canceled || requestId === page)) fail(errorText);
  });
  tools.on('Page.loadEventFired', sessionId, end);

  return {
    start: () => tools.send('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0 }, sessionId),
  };
}

function originOf(address: string): string | null {
  return URL.parse(address)?.origin ?? null;
}
