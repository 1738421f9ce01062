import type { DevTools } from './devtools.ts';
import { SILENCE_MS } from './navigation.ts';
import type { FailedLoad } from './shell.ts';

interface Surroundings {
  tools: Pick<DevTools, 'on' | 'send'>;
  sessionId: string;
  mainFrame: string;
  /** Asks the page that is shown whether it is one to work with. */
  isAlive(): Promise<boolean>;
  loadFailed(load: FailedLoad): void;
}

/** How long a page that is written out may take to come to life, while its pictures keep it from being whole. */
const WAKING_MS = 3000;

/**
 * A line that breaks or falls silent while a server's page comes in leaves half a page, or one whose scripts are
 * missing; a hotel or a proxy sends a page of its own. None of them takes a key or shows a way back: such a load
 * failed, though the browser says nothing of it.
 */
export function watchBrokenPages({ tools, sessionId, mainFrame, isAlive, loadFailed }: Surroundings) {
  let url = '';
  let page = '';
  let isComing = false;
  /** The page that is shown has not yet given its sign of life. */
  let inDoubt = false;
  /** Its document and scripts that are still on their way. */
  const needed = new Set<string>();
  let silence: NodeJS.Timeout | undefined;
  let waking: NodeJS.Timeout | undefined;

  function heard(): void {
    clearTimeout(silence);
    if (!isComing) return;
    // With all its own parts there, it may still wait for a stranger's script.
    silence = setTimeout(() => (needed.size > 0 ? fail('TimedOut') : examine()), SILENCE_MS).unref();
  }

  function end(): void {
    isComing = false;
    needed.clear();
    clearTimeout(silence);
    clearTimeout(waking);
  }

  function fail(code: string, text = 'The line broke while the page came in'): void {
    end();
    inDoubt = false;
    loadFailed({ url, code, text });
  }

  async function examine(): Promise<void> {
    const examined = page;
    // A page that can't be asked has gone, or is going.
    const alive = await isAlive().catch(() => true);
    if (!inDoubt || page !== examined) return;
    inDoubt = false;
    if (alive) end();
    else fail('Lifeless', 'This is not the page that was asked for');
  }

  function examineSoon(): void {
    clearTimeout(waking);
    if (inDoubt) waking = setTimeout(examine, WAKING_MS).unref();
  }

  tools.on('Page.frameNavigated', sessionId, ({ frame }) => {
    if (frame.id !== mainFrame) return;
    end();
    url = frame.url;
    page = frame.loaderId;
    isComing = url.startsWith('http');
    inDoubt = isComing;
    if (isComing) needed.add(page);
    heard();
  });
  tools.on('Network.requestWillBeSent', sessionId, ({ requestId, type, frameId, request }) => {
    if (frameId !== mainFrame) return;
    if (type === 'Document') {
      // The next page is on its way: this one need not become whole. But it stays if that one is refused.
      end();
      examineSoon();
    }
    if (isComing && type === 'Script' && originOf(request.url) === originOf(url)) needed.add(requestId);
    heard();
  });
  tools.on('Network.responseReceived', sessionId, ({ requestId, type, response }) => {
    if (type !== 'Script' || !needed.has(requestId)) return;
    if (response.status >= 400) fail(`HTTP ${response.status}`, 'A script of the page was refused');
    else if (response.mimeType === 'text/html') fail('NoScript', 'A page came in place of a script');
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
  tools.on('Page.domContentEventFired', sessionId, examineSoon);
  tools.on('Page.loadEventFired', sessionId, () => {
    if (!isComing) return;
    end();
    void examine();
  });

  return {
    start: () => tools.send('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0 }, sessionId),
  };
}

function originOf(address: string): string | null {
  return URL.parse(address)?.origin ?? null;
}
