/** A practice terminal's port, and what can become of its answers there. */
import type { IncomingMessage, Server, ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { answerWrongly, createFaults, type Fault, type Misbehaviour } from '../../faults.ts';
import type { Answer } from '../../http.ts';

/**
 * The shop's faults, and three with which the request is carried out all the same: "held" answers at `release`,
 * "cut" breaks the line at once, "stale" repeats the answer before.
 */
export type LineFault = Fault | 'held' | 'cut' | 'stale';
/** `path` is Kaspi's path, or Halyk's task. */
type LineMisbehaviour = Omit<Misbehaviour, 'fault'> & { fault: LineFault };

/** What a request is called, and the work that answers it. */
export type Reader = (request: IncomingMessage) => Promise<{ path: string; handle(): Promise<Answer> }>;

export type Line = Awaited<ReturnType<typeof openLine>>;

export async function openLine(server: Server, read: Reader) {
  const faults = createFaults();
  const asked: string[] = [];
  const lastAnswers = new Map<string, Answer>();
  let gate = Promise.withResolvers<void>();

  async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { path, handle } = await read(request);
    if (asked.push(path) > 10_000) asked.shift();
    const how = faults.hitting(path) as LineMisbehaviour | null;
    const before = lastAnswers.get(path);
    const work = async () => {
      const answer = await handle();
      lastAnswers.set(path, answer);
      return answer;
    };
    if (how && !['held', 'cut', 'stale'].includes(how.fault))
      return answerWrongly(how as Misbehaviour, '', response, work);
    if (how?.fault === 'cut') response.destroy();
    const [right] = await Promise.all([work(), how?.fault === 'held' && gate.promise]);
    const { status, headers, body } = (how?.fault === 'stale' && before) || right;
    response.writeHead(status, headers).end(body);
  }

  server.on('request', (request, response) => serve(request, response).catch(() => response.destroy()));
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
    /** The path or task of every request so far. */
    asked,
    misbehave: faults.misbehave as (how: LineMisbehaviour) => void,
    behave: faults.behave,
    release() {
      gate.resolve();
      gate = Promise.withResolvers();
    },
    /** Open connections break and the port refuses, until `plugIn`. An operation goes on meanwhile. */
    unplug: () =>
      new Promise<void>((done) => {
        server.close(() => done());
        server.closeAllConnections();
      }),
    async plugIn() {
      if (!server.listening) await listen(port);
    },
  };
}
