import http from 'node:http';
import https from 'node:https';
import type { SecureContext } from 'node:tls';
import { type OutgoingRequest, redirectedRequest } from './redirect.ts';
import { retryWithSystemRoots } from './system-roots.ts';

const MAX_REDIRECTS = 20;

// Every request opens its own connection: a kept one can be dead since the last outage, and a connect
// probe over it would report a lost link. The agents still remember TLS sessions, which makes that cheap.
const agents = { http: new http.Agent(), https: new https.Agent() };

export interface SendOptions {
  /** Ends the reading of the body too: `AbortSignal.timeout` is one deadline for the whole exchange. */
  signal: AbortSignal;
  /** For a device on the counter that signs its own certificate. Holds for this request alone. */
  anyCertificate?: boolean;
  /** With it, the till's own certificate for a device that asks for one. */
  identity?: SecureContext;
}

/**
 * Sends one request, and answers as soon as the head of the response is there. It adds nothing of the shop,
 * logs nothing, and is not cut when the till goes offline.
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

/** `sendRequest` up to the response that is no redirect. `onRedirect` sees each next request first; by throwing it refuses it. */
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
