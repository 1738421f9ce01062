import type { Protocol } from 'devtools-protocol';
import { BINDING, RECEIVER } from '../bridge/page-script.ts';
import type { Command, DevTools, Params } from './devtools.ts';
import { type PageEvent, pageWatchScript } from './page-watch.ts';
import type { WindowOptions } from './shell.ts';

/** Marks a page in which the till's script already runs, so that the script does not run there twice. */
const WATCHED_MARK = '__torvelWatched';

interface PageLinkDeps extends Pick<WindowOptions, 'bridgeScript' | 'answer'> {
  tools: DevTools;
  sessionId: string;
  mainFrame: string;
  isServer(origin: string): boolean;
  handlePageEvent(event: PageEvent): void;
}

/**
 * Connects the host with the current page of the main window. Gives the page its script, answers
 * its requests and sends it events.
 */
export function connectPage(deps: PageLinkDeps) {
  const { tools, sessionId, mainFrame, bridgeScript, answer, isServer, handlePageEvent } = deps;
  const callPage = <Name extends Command>(method: Name, params?: Params<Name>) =>
    tools.send(method, params, sessionId);
  let pageContext: Protocol.Runtime.ExecutionContextDescription | null = null;
  let scriptId: string | null = null;
  let zoom = 1;
  /** The first page starts to load before the script is ready, so it gets the script afterwards. */
  let isFirstPageOpening = true;

  const mayUseBridge = (origin: string) => origin.startsWith('file:') || isServer(origin);

  /**
   * The script gives the bridge to every web page, whatever its site is. That is safe: the main window never
   * opens pages of other sites, and `handleCall` would not answer their requests.
   */
  function pageScript(): string {
    return `if (self === top && !self.${WATCHED_MARK}) {
      Object.defineProperty(self, '${WATCHED_MARK}', { value: true });
      ${pageWatchScript({ binding: BINDING, zoom })}
      if (['file:', 'http:', 'https:'].includes(location.protocol)) {
        ${bridgeScript}
      }
    }`;
  }

  async function installScript(): Promise<void> {
    const old = scriptId;
    const added = await callPage('Page.addScriptToEvaluateOnNewDocument', {
      source: pageScript(),
    });
    scriptId = added.identifier;
    if (old) await callPage('Page.removeScriptToEvaluateOnNewDocument', { identifier: old });
  }

  async function runInPage<Value>(expression: string, context = pageContext): Promise<Value | undefined> {
    if (!context) throw new Error('The window shows no page');
    const { result } = await callPage('Runtime.evaluate', {
      expression,
      uniqueContextId: context.uniqueId,
      returnByValue: true,
      silent: true,
    });
    return result.value;
  }

  async function handleCall(call: Protocol.Runtime.BindingCalledEvent): Promise<void> {
    const from = pageContext;
    if (call.name !== BINDING || !from || call.executionContextId !== from.id) return;
    const message = JSON.parse(call.payload);
    if (message.event) {
      handlePageEvent(message.event);
      return;
    }
    if (!mayUseBridge(from.origin)) return;
    const reply = await answer(message.name, message.args)
      .then((value) => `answer(${message.id}, ${JSON.stringify(value) ?? 'undefined'})`)
      .catch((error) => `fail(${message.id}, ${JSON.stringify(String(error?.message ?? error))})`);
    // Ignore a failure: if the page is gone, it does not need the answer.
    await runInPage(`${RECEIVER}.${reply}`, from).catch(() => {});
  }

  tools.on('Runtime.executionContextCreated', sessionId, ({ context: made }) => {
    if (!made.auxData.isDefault || made.auxData.frameId !== mainFrame) return;
    pageContext = made;
    if (isFirstPageOpening) runInPage(pageScript()).catch(() => {});
  });
  tools.on('Runtime.bindingCalled', sessionId, (call) => {
    // A page can send anything. Wrong data must not end the program.
    handleCall(call).catch((error) => console.error('A call of the page made no sense:', error));
  });
  tools.on('Page.loadEventFired', sessionId, () => {
    isFirstPageOpening = false;
  });

  return {
    runInPage,

    async start(): Promise<void> {
      await Promise.all([
        callPage('Runtime.enable'),
        callPage('Runtime.addBinding', { name: BINDING }),
        callPage('Page.enable'),
        installScript(),
      ]);
      await runInPage(pageScript()).catch(() => {});
    },

    push(name: string, payload: unknown): void {
      if (!pageContext || !mayUseBridge(pageContext.origin)) return;
      const json = payload === undefined ? 'undefined' : JSON.stringify(payload);
      runInPage(`${RECEIVER}.push(${JSON.stringify(name)}, ${json})`).catch(() => {});
    },

    zoom: () => zoom,
    setZoom(factor: number): void {
      zoom = factor;
      installScript().catch(() => {});
      runInPage(`document.documentElement.style.setProperty('--zoom', ${Number(factor)})`).catch(() => {});
    },
  };
}
