import http from 'node:http';
import https from 'node:https';
import type { SecureContext } from 'node:tls';
import { type OutgoingRequest, redirectedRequest } from './redirect.ts';
import { retryWithSystemRoots } from './system-roots.ts';

const MAX_REDIRECTS = 20;

// Every request opens its own connection. An old connection may be dead since the last outage, and a probe
// over it would fail although the server can be reached. The agents remember TLS sessions, so a new
// connection costs little.
const agents = { http: new http.Agent(), https: new https.Agent() };

export interface SendOptions {
  /** Also ends the reading of the body. So `AbortSignal.timeout` limits the time of the whole request. */
  signal: AbortSignal;
  /** Accepts any certificate for this request, because a device in the shop may sign its own. */
  anyCertificate?: boolean;
  /** Only used with `anyCertificate`: the till's own certificate, for a device that asks for one. */
  identity?: SecureContext;
}

/**
 * Sends one request, and returns as soon as the headers of the response are there. Adds no data of the shop
 * and logs nothing. The request is not cancelled when the till goes offline.
 *
 *     const body = await text(await sendRequest(request, { signal: AbortSignal.timeout(5000) }));
 */
export function sendRequest(request: OutgoingRequest, options: SendOptions): Promise<http.IncomingMessage> {
  return retryWithSystemRoots(() => sendOnce(request, options));
}

function sendOnce(
  request: OutgoingRequest,
  { signal, anyCertificate, identity }: SendOptions,
): Promise<http.IncomingMessage> {
  return new Promise((resolve, reject) => {
    const secure = request.url.protocol === 'https:';
    const sent = (secure ? https : http).request(request.url, {
      method: request.method,
      headers: request.headers,
      signal,
      agent: secure ? agents.https : agents.http,
      ...(anyCertificate && { agent: false, rejectUnauthorized: false, secureContext: identity }),
    });
    sent.on('response', resolve);
    sent.on('error', reject);
    sent.end(request.body);
  });
}

/**
 * Like `sendRequest`, but follows redirects. `onRedirect` gets each next request before it is sent, and can
 * refuse it by throwing an error.
 */
export async function sendWithRedirects(
  request: OutgoingRequest,
  options: SendOptions,
  onRedirect?: (status: number, next: OutgoingRequest) => void,
): Promise<http.IncomingMessage> {
  let current = request;
  for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
    const response = await sendRequest(current, options);
    const status = response.statusCode ?? 0;
    try {
      const next = redirectedRequest(current, status, response.headers.location);
      if (!next) return response;
      onRedirect?.(status, next);
      current = next;
    } catch (error) {
      response.destroy();
      throw error;
    }
    response.destroy();
  }
  throw new Error('Too many redirects');
}
