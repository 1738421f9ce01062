import type { Protocol } from 'devtools-protocol';
import { BINDING, RECEIVER } from '../bridge/page-script.ts';
import type { Command, DevTools, Params } from './devtools.ts';
import { type PageNews, watchScript } from './page-watch.ts';
import type { WindowOptions } from './shell.ts';

/** Marks a page that has its script, so that no page gets it twice. */
const WATCHED = '__torvelWatched';

interface Surroundings extends Pick<WindowOptions, 'bridgeScript' | 'answer'> {
  tools: DevTools;
  sessionId: string;
  mainFrame: string;
  isServer(origin: string): boolean;
  hearNews(news: PageNews): void;
}

/** Speaks with the page that stands in the window, whichever that is: its script, its calls, our events. */
export function linkPage(surroundings: Surroundings) {
  const { tools, sessionId, mainFrame, bridgeScript, answer, isServer, hearNews } = surroundings;
  const page = <Name extends Command>(method: Name, params?: Params<Name>) =>
    tools.send(method, params, sessionId);
  let context: Protocol.Runtime.ExecutionContextDescription | null = null;
  let scriptId: string | null = null;
  let zoom = 1;
  /** The first page is on its way to the screen before it can be given its script: it gets it late. */
  let opening = true;

  const mayUseBridge = (origin: string) => origin.startsWith('file:') || isServer(origin);

  /** No stranger's page opens in the window; should one ever, `hear` still answers none of its calls. */
  function pageScript(): string {
    return `if (self === top && !self.${WATCHED}) {
      Object.defineProperty(self, '${WATCHED}', { value: true });
      ${watchScript({ binding: BINDING, zoom })}
      if (['file:', 'http:', 'https:'].includes(location.protocol)) {
        ${bridgeScript}
      }
    }`;
  }

  async function installScript(): Promise<void> {
    const old = scriptId;
    const added = await page('Page.addScriptToEvaluateOnNewDocument', {
      source: pageScript(),
    });
    scriptId = added.identifier;
    if (old) await page('Page.removeScriptToEvaluateOnNewDocument', { identifier: old });
  }

  async function run<Value>(expression: string, where = context): Promise<Value | undefined> {
    if (!where) throw new Error('The window shows no page');
    const { result } = await page('Runtime.evaluate', {
      expression,
      uniqueContextId: where.uniqueId,
      returnByValue: true,
      silent: true,
    });
    return result.value;
  }

  async function hear(call: Protocol.Runtime.BindingCalledEvent): Promise<void> {
    const from = context;
    if (call.name !== BINDING || !from || call.executionContextId !== from.id) return;
    const message = JSON.parse(call.payload);
    if (message.news) {
      hearNews(message.news);
      return;
    }
    if (!mayUseBridge(from.origin)) return;
    const reply = await answer(message.name, message.args)
      .then((value) => `answer(${message.id}, ${JSON.stringify(value) ?? 'undefined'})`)
      .catch((error) => `fail(${message.id}, ${JSON.stringify(String(error?.message ?? error))})`);
    // A page that has gone meanwhile waits for nothing.
    await run(`${RECEIVER}.${reply}`, from).catch(() => {});
  }

  tools.on('Runtime.executionContextCreated', sessionId, ({ context: made }) => {
    if (!made.auxData.isDefault || made.auxData.frameId !== mainFrame) return;
    context = made;
    if (opening) run(pageScript()).catch(() => {});
  });
  tools.on('Runtime.bindingCalled', sessionId, (call) => {
    // Any page can call with anything: nonsense must not end the program.
    hear(call).catch((error) => console.error('A call of the page made no sense:', error));
  });
  tools.on('Page.loadEventFired', sessionId, () => {
    opening = false;
  });

  return {
    run,

    async start(): Promise<void> {
      await Promise.all([
        page('Runtime.enable'),
        page('Runtime.addBinding', { name: BINDING }),
        page('Page.enable'),
        installScript(),
      ]);
      await run(pageScript()).catch(() => {});
    },

    push(name: string, payload: unknown): void {
      if (!context || !mayUseBridge(context.origin)) return;
      const json = payload === undefined ? 'undefined' : JSON.stringify(payload);
      run(`${RECEIVER}.push(${JSON.stringify(name)}, ${json})`).catch(() => {});
    },

    zoom: () => zoom,
    setZoom(factor: number): void {
      zoom = factor;
      installScript().catch(() => {});
      run(`document.documentElement.style.setProperty('--zoom', ${Number(factor)})`).catch(() => {});
    },
  };
}
