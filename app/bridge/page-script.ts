import { pushes, type RequestName, requests } from './contract.ts';
import { pathOf } from './declare.ts';

/** The name under which the browser offers the page its one way to call the host. */
export const BINDING = '__torvelCall';
/** The page's object that takes the host's answers and pushes. */
export const RECEIVER = '__torvelReceive';

interface Plan {
  binding: string;
  receiver: string;
  requests: [name: string, path: string, defaults: readonly unknown[]][];
  pushes: [name: string, path: string, single: boolean][];
}

/**
 * The script that gives a page its `DesktopBridge`, with a method for each request that has a handler: what
 * is absent tells the page what this host can't do yet.
 */
export function bridgeScript(handled: Iterable<RequestName>): string {
  const plan: Plan = {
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

/** Runs in the page, on its own: it can use nothing from outside its body. */
function installBridge(plan: Plan): void {
  // biome-ignore lint/suspicious/noExplicitAny: the page's window, whose types the host half doesn't have
  const page = globalThis as any;
  if (page.DesktopBridge) return;
  const call = page[plan.binding];
  const waiting = new Map<number, { resolve: (value: unknown) => void; reject: (error: Error) => void }>();
  const listeners = new Map<string, ((payload: unknown) => void)[]>();
  const bridge: Record<string, unknown> = {};
  let lastId = 0;

  function place(path: string, method: unknown): void {
    const [group, own] = path.split('.') as [string, string?];
    if (!own) bridge[group] = method;
    else bridge[group] = { ...(bridge[group] as object), [own]: method };
  }

  for (const [name, path, defaults] of plan.requests) {
    place(path, (...given: unknown[]) => {
      const args = [...given];
      while (args.length && args.at(-1) === undefined) args.pop();
      for (let at = 0; at < defaults.length; at++) args[at] ??= defaults[at];
      return new Promise((resolve, reject) => {
        const id = ++lastId;
        waiting.set(id, { resolve, reject });
        call(JSON.stringify({ id, name, args }));
      });
    });
  }
  for (const [name, path, single] of plan.pushes) {
    place(path, (callback: (payload: unknown) => void) => {
      listeners.set(name, single ? [callback] : [...(listeners.get(name) ?? []), callback]);
    });
  }

  Object.defineProperty(page, plan.receiver, {
    value: {
      answer(id: number, value: unknown) {
        waiting.get(id)?.resolve(value);
        waiting.delete(id);
      },
      fail(id: number, message: string) {
        waiting.get(id)?.reject(new Error(message));
        waiting.delete(id);
      },
      push(name: string, payload: unknown) {
        for (const listener of listeners.get(name) ?? []) {
          // One listener's failure must not cost the others their event.
          try {
            if (payload === undefined) (listener as () => void)();
            else listener(payload);
          } catch (error) {
            page.reportError(error);
          }
        }
      },
    },
  });
  Object.defineProperty(page, 'DesktopBridge', { value: Object.freeze(bridge), enumerable: true });

  const announce = () => page.dispatchEvent(new page.Event('DesktopBridgeReady'));
  if (page.document.readyState === 'loading') {
    page.document.addEventListener('DOMContentLoaded', announce, { once: true });
  } else announce();
}
