import type { IncomingHttpHeaders, IncomingMessage } from 'node:http';
import type { DatabaseSync } from 'node:sqlite';

/** One request, in the form that the endpoints get. */
export interface Call {
  db: DatabaseSync;
  path: string;
  params: Record<string, string>;
  query: URLSearchParams;
  headers: IncomingHttpHeaders;
  // biome-ignore lint/suspicious/noExplicitAny: JSON from another program, checked where it is used
  body: Record<string, any>;
  /** The address under which the sender reached the shop. */
  origin: string;
  /** The folder of the built pages. */
  pages: string;
}

export class Answer {
  readonly status: number;
  readonly headers: Record<string, string>;
  readonly body: string | Buffer;
  constructor(status: number, body: string | Buffer, headers: Record<string, string>) {
    this.status = status;
    this.body = body;
    this.headers = headers;
  }
}

/** Returns an `Answer`, or a plain object that is sent as JSON with status 200. */
// biome-ignore lint/suspicious/noExplicitAny: each guard in `guards.ts` passes its own type of call
export type Handler = (call: any) => object;

/** Handlers by "METHOD /path/:parameter". A "*" as the last part matches the rest of the path. */
export type Routes = Record<string, Handler>;

export function jsonAnswer(record: object, status = 200, headers: Record<string, string> = {}): Answer {
  return new Answer(status, JSON.stringify(record), {
    'content-type': 'application/json; charset=utf-8',
    ...headers,
  });
}

export function htmlAnswer(text: string, status = 200, headers: Record<string, string> = {}): Answer {
  return new Answer(status, text, { 'content-type': 'text/html; charset=utf-8', ...headers });
}

const htmlEntities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

/** Turns any value into text that is safe inside HTML. */
export const escapeHtml = (text: unknown) =>
  String(text ?? '').replace(/[&<>"]/g, (sign) => htmlEntities[sign]!);

export function redirectAnswer(to: string, headers: Record<string, string> = {}, status = 302): Answer {
  return new Answer(status, '', { location: to, ...headers });
}

/**
 * A handler throws this to refuse a request. Its changes in the database are undone, and the sender
 * gets the reason.
 */
export class Refusal extends Error {
  readonly answer: Answer;
  constructor(status: number, error: string, details: object = {}) {
    super(error);
    this.answer = jsonAnswer({ success: false, error, ...details }, status);
  }
}

export function refuse(status: number, error: string, details?: object): never {
  throw new Refusal(status, error, details);
}

export type FindRoute = (
  method: string,
  path: string,
) => { handler: Handler; params: Record<string, string> } | null;

export function createRouter(routes: Routes): FindRoute {
  const patterns = Object.entries(routes)
    .filter(([route]) => /:|\*$/.test(route))
    .map(([route, handler]) => ({ parts: route.split('/'), handler }));
  return (method, path) => {
    const exactHandler = routes[`${method} ${path}`];
    if (exactHandler) return { handler: exactHandler, params: {} };
    const parts = `${method} ${path}`.split('/');
    for (const pattern of patterns) {
      const takesRest = pattern.parts.at(-1) === '*';
      if (takesRest ? pattern.parts.length > parts.length : pattern.parts.length !== parts.length) continue;
      const params: Record<string, string> = {};
      const isMatch = pattern.parts.every((part, at) => {
        if (part === '*') return true;
        if (!part.startsWith(':')) return part === parts[at];
        params[part.slice(1)] = decodeURIComponent(parts[at]!);
        return true;
      });
      if (isMatch) return { handler: pattern.handler, params };
    }
    return null;
  };
}

/**
 * Reads the JSON of a request. The content type is ignored, because the pairing page sends its JSON
 * as plain text.
 */
export async function readJsonBody(request: IncomingMessage): Promise<Record<string, unknown>> {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk);
  if (!chunks.length) return {};
  let body: unknown;
  try {
    body = JSON.parse(Buffer.concat(chunks).toString('utf8'));
  } catch {
    refuse(400, 'Запрос не читается');
  }
  if (typeof body !== 'object' || body === null || Array.isArray(body)) refuse(400, 'Запрос не читается');
  return body as Record<string, unknown>;
}

export function readCookie(headers: IncomingHttpHeaders, name: string): string | null {
  const pairs = (headers.cookie ?? '').split(';').map((pair) => pair.trim().split('='));
  return pairs.find(([key]) => key === name)?.[1] ?? null;
}
