import type { Readable, Writable } from 'node:stream';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js';

export type Command = keyof ProtocolMapping.Commands;
export type Params<Name extends Command> = ProtocolMapping.Commands[Name]['paramsType'][0];
type Answer<Name extends Command> = ProtocolMapping.Commands[Name]['returnType'];

/**
 * Sends a command to the page and ignores a failure, because it only means that
 * the page or the window is gone.
 */
export type TryCommand = <Name extends Command>(method: Name, params?: Params<Name>) => Promise<unknown>;

type Listener = (params: never) => void;

/**
 * Controls the browser over the two pipes with which it was started. Unlike a port, a pipe can't be reached
 * by other programs on the computer.
 */
export interface DevTools {
  send<Name extends Command>(method: Name, params?: Params<Name>, sessionId?: string): Promise<Answer<Name>>;
  on<Name extends keyof ProtocolMapping.Events>(
    event: Name,
    sessionId: string | undefined,
    listener: (params: ProtocolMapping.Events[Name][0]) => void,
  ): void;
}

export function connectDevTools(toBrowser: Writable, fromBrowser: Readable): DevTools {
  const waitingCalls = new Map<
    number,
    { resolve: (answer: never) => void; reject: (error: Error) => void }
  >();
  const listeners = new Map<string, Listener[]>();
  let lastId = 0;
  let messageParts: Buffer[] = [];
  let ended = false;

  function rejectWaitingCalls(): void {
    ended = true;
    for (const call of waitingCalls.values()) call.reject(new Error('The browser has ended'));
    waitingCalls.clear();
  }

  function receiveMessage(text: string): void {
    const message = JSON.parse(text);
    if (message.id === undefined) {
      for (const listener of listeners.get(`${message.sessionId ?? ''} ${message.method}`) ?? []) {
        listener(message.params as never);
      }
      return;
    }
    const call = waitingCalls.get(message.id);
    waitingCalls.delete(message.id);
    if (message.error) call?.reject(new Error(message.error.message));
    else call?.resolve(message.result as never);
  }

  fromBrowser.on('data', (chunk: Buffer) => {
    let start = 0;
    for (let zero = chunk.indexOf(0); zero >= 0; zero = chunk.indexOf(0, start)) {
      messageParts.push(chunk.subarray(start, zero));
      const text = Buffer.concat(messageParts).toString('utf8');
      messageParts = [];
      start = zero + 1;
      receiveMessage(text);
    }
    messageParts.push(chunk.subarray(start));
  });
  fromBrowser.on('close', rejectWaitingCalls);
  fromBrowser.on('error', rejectWaitingCalls);
  toBrowser.on('error', rejectWaitingCalls);

  return {
    send(method, params, sessionId) {
      if (ended) return Promise.reject(new Error('The browser has ended'));
      const id = ++lastId;
      return new Promise((resolve, reject) => {
        waitingCalls.set(id, { resolve, reject });
        toBrowser.write(`${JSON.stringify({ id, method, params: params ?? {}, sessionId })}\0`);
      });
    },
    on(event, sessionId, listener) {
      const key = `${sessionId ?? ''} ${event}`;
      listeners.set(key, [...(listeners.get(key) ?? []), listener]);
    },
  };
}
