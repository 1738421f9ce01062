import type { ServerResponse } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';
import { type Answer, htmlAnswer, jsonAnswer, redirectAnswer } from './http.ts';

/**
 * Faults that a test can order. With the first five, the shop still carries out the request, so everything is
 * recorded. With the others it does not, except for "late": that carries out the request after the answer.
 */
export type Fault =
  | 'slow'
  | 'lost-answer'
  | 'head-only'
  | 'cut-body'
  | 'not-json'
  | 'silence'
  | 'html-502'
  | 'late'
  | 'refuse'
  | 'moved'
  | 'login-redirect';

export interface Misbehaviour {
  /** A path, or the beginning of a path with "*" at its end. */
  path: string;
  fault: Fault;
  /** How many requests get this fault. By default, all requests get it until `behave` is called. */
  times?: number;
  /** For "slow" and "late": the delay in milliseconds. */
  delay?: number;
  /** For "refuse": the status and the body of the answer. By default 500 and an error text. */
  status?: number;
  body?: object;
  /** For "moved": the address to which the request is redirected. */
  to?: string;
}

const badGateway = () => htmlAnswer('<html><body><h1>502 Bad Gateway</h1></body></html>', 502);

const immediateAnswers: Partial<Record<Fault, (misbehaviour: Misbehaviour, url: string) => Answer>> = {
  'html-502': badGateway,
  late: badGateway,
  refuse: (misbehaviour) =>
    jsonAnswer(misbehaviour.body ?? { success: false, error: 'Ошибка сервера' }, misbehaviour.status ?? 500),
  moved: (misbehaviour, url) => redirectAnswer((misbehaviour.to ?? '') + url, {}, 308),
  'login-redirect': () => redirectAnswer('/login'),
};

/** Keeps the faults that were ordered, and chooses the fault for a request. */
export function createFaultPlan() {
  let plannedFaults: Misbehaviour[] = [];

  return {
    misbehave(misbehaviour: Misbehaviour) {
      plannedFaults.push({ ...misbehaviour });
    },
    behave(path?: string) {
      plannedFaults = path ? plannedFaults.filter((misbehaviour) => misbehaviour.path !== path) : [];
    },
    takeNextFault(path: string): Misbehaviour | null {
      const misbehaviour = plannedFaults.find(({ path: at }) =>
        at.endsWith('*') ? path.startsWith(at.slice(0, -1)) : at === path,
      );
      if (!misbehaviour) return null;
      if (misbehaviour.times !== undefined && --misbehaviour.times < 1)
        plannedFaults = plannedFaults.filter((one) => one !== misbehaviour);
      return misbehaviour;
    },
  };
}

/** Sends the faulty answer. `handle` carries out the request and returns the correct answer. */
export async function answerWrongly(
  misbehaviour: Misbehaviour,
  url: string,
  response: ServerResponse,
  handle: () => Answer | Promise<Answer>,
): Promise<void> {
  if (misbehaviour.fault === 'silence') return;
  const immediateAnswer = immediateAnswers[misbehaviour.fault]?.(misbehaviour, url);
  if (immediateAnswer) {
    response.writeHead(immediateAnswer.status, immediateAnswer.headers).end(immediateAnswer.body);
    if (misbehaviour.fault === 'late')
      await wait(misbehaviour.delay ?? 20_000, null, { ref: false }).then(handle);
    return;
  }
  const normalAnswer = await handle();
  const length = Buffer.byteLength(normalAnswer.body);
  switch (misbehaviour.fault) {
    case 'slow':
      await wait(misbehaviour.delay ?? 3000);
      response.writeHead(normalAnswer.status, normalAnswer.headers).end(normalAnswer.body);
      return;
    case 'not-json':
      response.writeHead(normalAnswer.status, { 'content-type': 'text/plain' }).end('OK');
      return;
    case 'lost-answer':
      response.destroy();
      return;
    case 'head-only':
      response
        .writeHead(normalAnswer.status, { ...normalAnswer.headers, 'content-length': length })
        .flushHeaders();
      return;
    case 'cut-body':
      response.writeHead(normalAnswer.status, { ...normalAnswer.headers, 'content-length': length });
      response.write(Buffer.from(normalAnswer.body).subarray(0, length >> 1), () => response.destroy());
  }
}
