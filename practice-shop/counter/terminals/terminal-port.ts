/** The network port of a practice terminal. Tests can make it delay, lose or spoil answers. */
import type { IncomingMessage, Server, ServerResponse } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import { answerWrongly, createFaultPlan, type Fault, type Misbehaviour } from '../../faults.ts';
import type { Answer } from '../../http.ts';

/**
 * The shop's faults, and three more. With these three the terminal still carries out the request: "held"
 * answers only when `release` is called, "cut" closes the connection immediately, and "stale" repeats the
 * previous answer.
 */
export type TerminalFault = Fault | 'held' | 'cut' | 'stale';
/** `path` is the path of a request to Kaspi, or the task of a request to Halyk. */
type TerminalMisbehaviour = Omit<Misbehaviour, 'fault'> & { fault: TerminalFault };

/** Returns the path or task of a request, and the function that carries it out. */
export type RequestReader = (
  request: IncomingMessage,
) => Promise<{ path: string; handle(): Promise<Answer> }>;

export type TerminalPort = Awaited<ReturnType<typeof openTerminalPort>>;

export async function openTerminalPort(server: Server, read: RequestReader) {
  const faults = createFaultPlan();
  const asked: string[] = [];
  const lastAnswers = new Map<string, Answer>();
  let releaseSignal = Promise.withResolvers<void>();

  async function serveRequest(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { path, handle } = await read(request);
    if (asked.push(path) > 10_000) asked.shift();
    const misbehaviour = faults.takeNextFault(path) as TerminalMisbehaviour | null;
    const earlierAnswer = lastAnswers.get(path);
    const handleAndKeepAnswer = async () => {
      const answer = await handle();
      lastAnswers.set(path, answer);
      return answer;
    };
    if (misbehaviour && !['held', 'cut', 'stale'].includes(misbehaviour.fault))
      return answerWrongly(misbehaviour as Misbehaviour, '', response, handleAndKeepAnswer);
    if (misbehaviour?.fault === 'cut') response.destroy();
    const [normalAnswer] = await Promise.all([
      handleAndKeepAnswer(),
      misbehaviour?.fault === 'held' && releaseSignal.promise,
    ]);
    const { status, headers, body } = (misbehaviour?.fault === 'stale' && earlierAnswer) || normalAnswer;
    response.writeHead(status, headers).end(body);
  }

  // `closeAllConnections` leaves out a connection whose TLS handshake is unfinished, but `close` waits for it.
  const sockets = new Set<Socket>();
  server.on('connection', (socket: Socket) => {
    sockets.add(socket);
    socket.once('close', () => sockets.delete(socket));
  });
  server.on('request', (request, response) =>
    serveRequest(request, response).catch(() => response.destroy()),
  );
  const listen = (port: number) =>
    new Promise<void>((done, fail) => {
      server.once('error', fail).listen(port, '127.0.0.1', () => {
        server.off('error', fail);
        done();
      });
    });
  await listen(0);
  const { port } = server.address() as AddressInfo;

  return {
    port,
    /** The path or task of every request, up to the latest 10,000. */
    asked,
    misbehave: faults.misbehave as (how: TerminalMisbehaviour) => void,
    behave: faults.behave,
    release() {
      releaseSignal.resolve();
      releaseSignal = Promise.withResolvers();
    },
    /** Breaks open connections and refuses new ones until `plugIn`. A running operation continues. */
    unplug: () =>
      new Promise<void>((done) => {
        server.close(() => done());
        for (const socket of sockets) socket.destroy();
      }),
    async plugIn() {
      if (!server.listening) await listen(port);
    },
  };
}
