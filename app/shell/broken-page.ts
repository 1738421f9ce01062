import type { DevTools } from './devtools.ts';
import type { FailedLoad } from './shell.ts';

interface Surroundings {
  tools: DevTools;
  sessionId: string;
  mainFrame: string;
  loadFailed(load: FailedLoad): void;
}

/**
 * A line that breaks while a server's page comes in leaves half a page, or one whose scripts are missing. The
 * browser calls that loaded, but it takes no key and shows no way back: such a load failed.
 */
export function watchBrokenPages({ tools, sessionId, mainFrame, loadFailed }: Surroundings) {
  let url = '';
  let page = '';
  /** The requests without which the page that is coming in can't work. */
  const needed = new Set<string>();

  tools.on('Page.frameNavigated', sessionId, ({ frame }: { frame: Frame }) => {
    if (frame.id !== mainFrame) return;
    needed.clear();
    url = frame.url;
    page = frame.loaderId;
    if (url.startsWith('http')) needed.add(page);
  });
  tools.on('Network.requestWillBeSent', sessionId, ({ requestId, type, frameId, request }: Sent) => {
    if (frameId !== mainFrame) return;
    // The next page is on its way: this one need not become whole.
    if (type === 'Document') needed.clear();
    const isOwnScript = type === 'Script' && originOf(request.url) === originOf(url);
    if (isOwnScript && needed.size > 0) needed.add(requestId);
  });
  tools.on('Network.loadingFailed', sessionId, ({ requestId, canceled, errorText }: Failed) => {
    // The browser calls half a page cancelled.
    if (!needed.has(requestId) || (canceled && requestId !== page)) return;
    needed.clear();
    loadFailed({ url, code: errorText, text: 'The line broke while the page came in' });
  });
  tools.on('Page.loadEventFired', sessionId, () => needed.clear());

  return {
    start: () => tools.send('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0 }, sessionId),
  };
}

interface Frame {
  id: string;
  loaderId: string;
  url: string;
}
interface Sent {
  requestId: string;
  type?: string;
  frameId?: string;
  request: { url: string };
}
interface Failed {
  requestId: string;
  canceled?: boolean;
  errorText: string;
}

function originOf(address: string): string | null {
  return URL.parse(address)?.origin ?? null;
}
