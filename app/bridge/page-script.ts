import { pushes, type RequestName, requests } from './contract.ts';
import { pathOf } from './declare.ts';

/** The name of the function with which a page calls the host. The browser adds this function to the page. */
export const BINDING = '__torvelCall';
/** The name of the object in the page that receives the host's answers and events. */
export const RECEIVER = '__torvelReceive';

interface BridgePlan {
  binding: string;
  receiver: string;
  requests: [name: string, path: string, defaults: readonly unknown[]][];
  pushes: [name: string, path: string, single: boolean][];
}

/**
 * Returns the script that creates `DesktopBridge` in a page. Only requests with a handler get a method. So a
 * page can see what this host can't do.
 */
export function bridgeScript(handled: Iterable<RequestName>): string {
  const plan: BridgePlan = {
    binding: BINDING,
    receiver: RECEIVER,
    requests: [...handled].map((name) => [
      name,
      pathOf(name, requests[name], false),
      requests[name].defaults ?? [],
    ]),
    pushes: Object.entries(pushes).map(([name, how]) => [name, pathOf(name, how, true), 'single' in how]),
  };
  return `(${installBridge})(${JSON.stringify(plan)});`;
}

/** This function is sent to the page as text. So it can't use anything that is defined outside of it. */
function installBridge(plan: BridgePlan): void {
  // biome-ignore lint/suspicious/noExplicitAny: the page's window, whose types the host half doesn't have
  const pageWindow = globalThis as any;
  if (pageWindow.DesktopBridge) return;
  const callHost = pageWindow[plan.binding];
  const pendingCalls = new Map<
    number,
    { resolve: (value: unknown) => void; reject: (error: Error) => void }
  >();
  const listeners = new Map<string, ((payload: unknown) => void)[]>();
  const bridge: Record<string, unknown> = {};
  let lastId = 0;

  function addMethod(path: string, method: unknown): void {
    const [group, ownName] = path.split('.') as [string, string?];
    if (!ownName) bridge[group] = method;
    else bridge[group] = { ...(bridge[group] as object), [ownName]: method };
  }

  for (const [name, path, defaults] of plan.requests) {
    addMethod(path, (...passedArgs: unknown[]) => {
      const args = [...passedArgs];
      while (args.length && args.at(-1) === undefined) args.pop();
      for (let at = 0; at < defaults.length; at++) args[at] ??= defaults[at];
      return new Promise((resolve, reject) => {
        const id = ++lastId;
        pendingCalls.set(id, { resolve, reject });
        callHost(JSON.stringify({ id, name, args }));
      });
    });
  }
  for (const [name, path, single] of plan.pushes) {
    addMethod(path, (callback: (payload: unknown) => void) => {
      listeners.set(name, single ? [callback] : [...(listeners.get(name) ?? []), callback]);
    });
  }

  Object.defineProperty(pageWindow, plan.receiver, {
    value: {
      answer(id: number, value: unknown) {
        pendingCalls.get(id)?.resolve(value);
        pendingCalls.delete(id);
      },
      fail(id: number, message: string) {
        pendingCalls.get(id)?.reject(new Error(message));
        pendingCalls.delete(id);
      },
      push(name: string, payload: unknown) {
        for (const listener of listeners.get(name) ?? []) {
          // A listener that fails must not keep the event from the other listeners.
          try {
            if (payload === undefined) (listener as () => void)();
            else listener(payload);
          } catch (error) {
            pageWindow.reportError(error);
          }
        }
      },
    },
  });
  Object.defineProperty(pageWindow, 'DesktopBridge', { value: Object.freeze(bridge), enumerable: true });

  const announceReady = () => pageWindow.dispatchEvent(new pageWindow.Event('DesktopBridgeReady'));
  if (pageWindow.document.readyState === 'loading') {
    pageWindow.document.addEventListener('DOMContentLoaded', announceReady, { once: true });
  } else announceReady();
}
