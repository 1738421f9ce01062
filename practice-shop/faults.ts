import type { ServerResponse } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';
import { type Answer, html, json, redirect } from './http.ts';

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

const badGateway = () => html('<html><body><h1>502 Bad Gateway</h1></body></html>', 502);

const instead: Partial<Record<Fault, (how: Misbehaviour, url: string) => Answer>> = {
  'html-502': badGateway,
  late: badGateway,
  refuse: (how) => json(how.body ?? { success: false, error: 'Ошибка сервера' }, how.status ?? 500),
  moved: (how, url) => redirect((how.to ?? '') + url, {}, 308),
  'login-redirect': () => redirect('/login'),
};

/** The faults asked for, and the one that hits a request. */
export function createFaults() {
  let planned: Misbehaviour[] = [];

  return {
    misbehave(how: Misbehaviour) {
      planned.push({ ...how });
    },
    behave(path?: string) {
      planned = path ? planned.filter((how) => how.path !== path) : [];
    },
    hitting(path: string): Misbehaviour | null {
      const how = planned.find(({ path: at }) =>
        at.endsWith('*') ? path.startsWith(at.slice(0, -1)) : at === path,
      );
      if (!how) return null;
      if (how.times !== undefined && --how.times < 1) planned = planned.filter((one) => one !== how);
      return how;
    },
  };
}

/** Answers as the fault wants it; `handle` does what was asked and gives the right answer. */
export async function answerWrongly(
  how: Misbehaviour,
  url: string,
  response: ServerResponse,
  handle: () => Answer | Promise<Answer>,
): Promise<void> {
  if (how.fault === 'silence') return;
  const made = instead[how.fault]?.(how, url);
  if (made) {
    response.writeHead(made.status, made.headers).end(made.body);
    if (how.fault === 'late') await wait(how.delay ?? 20_000, null, { ref: false }).then(handle);
    return;
  }
  const right = await handle();
  const length = Buffer.byteLength(right.body);
  switch (how.fault) {
    case 'slow':
      await wait(how.delay ?? 3000);
      response.writeHead(right.status, right.headers).end(right.body);
      return;
    case 'not-json':
      response.writeHead(right.status, { 'content-type': 'text/plain' }).end('OK');
      return;
    case 'lost-answer':
      response.destroy();
      return;
    case 'head-only':
      response.writeHead(right.status, { ...right.headers, 'content-length': length }).flushHeaders();
      return;
    case 'cut-body':
      response.writeHead(right.status, { ...right.headers, 'content-length': length });
      response.write(Buffer.from(right.body).subarray(0, length >> 1), () => response.destroy());
  }
}
