/** One request on its way through the server's redirects. */
export interface OutgoingRequest {
  url: URL;
  method: string;
  headers: Record<string, string>;
  body?: string;
}

/**
 * The request that a redirect answer asks for, or null when the answer is none. 307 and 308 repeat the
 * request as it was; after the older ones a POST goes on as a GET without its body.
 */
export function redirectedRequest(
  request: OutgoingRequest,
  status: number,
  location: string | undefined,
): OutgoingRequest | null {
  if (!location || ![301, 302, 303, 307, 308].includes(status)) return null;
  const url = new URL(location, request.url);
  if (request.url.protocol === 'https:' && url.protocol !== 'https:') {
    // The shop's token or a PIN would go over the line in the clear.
    throw new Error(`Redirect to an unprotected address refused: ${url.host}`);
  }
  const becomesGet = status === 303 ? request.method !== 'HEAD' : status < 303 && request.method === 'POST';
  if (!becomesGet) return { ...request, url };
  const headers = Object.entries(request.headers).filter(([name]) => !/^content-/i.test(name));
  return { url, method: 'GET', headers: Object.fromEntries(headers) };
}
