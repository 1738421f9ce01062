import type { Readable, Writable } from 'node:stream';

type Listener = (params: never) => void;

/**
 * Speaks the browser's own control protocol over the two pipes that it was started with. A pipe, unlike a
 * port, can't be reached by any other program on the machine.
 */
export interface DevTools {
  send<Answer = Record<string, unknown>>(
    method: string,
    params?: object,
    sessionId?: string,
  ): Promise<Answer>;
  on(event: string, sessionId: string | undefined, listener: Listener): void;
}

export function connectDevTools(toBrowser: Writable, fromBrowser: Readable): DevTools {
  const waiting = new Map<number, { resolve: (answer: never) => void; reject: (error: Error) => void }>();
  const listeners = new Map<string, Listener[]>();
  let lastId = 0;
  let partial: Buffer[] = [];
  let ended = false;

  function end(): void {
    ended = true;
    for (const call of waiting.values()) call.reject(new Error('The browser has ended'));
    waiting.clear();
  }

  function receive(text: string): void {
    const message = JSON.parse(text);
    if (message.id === undefined) {
      for (const listener of listeners.get(`${message.sessionId ?? ''} ${message.method}`) ?? []) {
        listener(message.params as never);
      }
      return;
    }
    const call = waiting.get(message.id);
    waiting.delete(message.id);
    if (message.error) call?.reject(new Error(message.error.message));
    else call?.resolve(message.result as never);
  }

  fromBrowser.on('data', (chunk: Buffer) => {
    let start = 0;
    for (let zero = chunk.indexOf(0); zero >= 0; zero = chunk.indexOf(0, start)) {
      partial.push(chunk.subarray(start, zero));
      const text = Buffer.concat(partial).toString('utf8');
      partial = [];
      start = zero + 1;
      receive(text);
    }
    partial.push(chunk.subarray(start));
  });
  fromBrowser.on('close', end);
  fromBrowser.on('error', end);
  toBrowser.on('error', end);

  return {
    send(method, params = {}, sessionId) {
      if (ended) return Promise.reject(new Error('The browser has ended'));
      const id = ++lastId;
      return new Promise((resolve, reject) => {
        waiting.set(id, { resolve, reject });
        toBrowser.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
      });
    },
    on(event, sessionId, listener) {
      const key = `${sessionId ?? ''} ${event}`;
      listeners.set(key, [...(listeners.get(key) ?? []), listener]);
    },
  };
}
