import type { ServerResponse } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';
import { type Answer, htmlAnswer, jsonAnswer, redirectAnswer } from './http.ts';

/**
 * What the shop can do wrong on request. The first five handle the request as always, so whatever it asked
 * for is recorded; the others answer without having looked at it, and only "late" does so afterwards.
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
  /** A path, or the beginning of one followed by "*". */
  path: string;
  fault: Fault;
  /** How many requests are hit; without it all of them, until `behave`. */
  times?: number;
  /** For "slow" and "late": by how many milliseconds. */
  delay?: number;
  /** For "refuse": 500 and its text, unless told otherwise. */
  status?: number;
  body?: object;
  /** For "moved": the address that the request is sent on to. */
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

/** The faults asked for, and the one that hits a request. */
export function createFaults() {
  let plannedFaults: Misbehaviour[] = [];

  return {
    misbehave(misbehaviour: Misbehaviour) {
      plannedFaults.push({ ...misbehaviour });
    },
    behave(path?: string) {
      plannedFaults = path ? plannedFaults.filter((misbehaviour) => misbehaviour.path !== path) : [];
    },
    nextFault(path: string): Misbehaviour | null {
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

/** Answers as the fault wants it; `handle` does what was asked and gives the right answer. */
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
