/** One request, before or after a redirect. */
export interface OutgoingRequest {
  url: URL;
  method: string;
  headers: Record<string, string>;
  body?: string;
}

/**
 * Returns the next request after a redirect, or null if the answer is not a redirect. 307 and 308 repeat the
 * request unchanged. After the other codes, a POST request becomes a GET request without a body.
 */
export function redirectedRequest(
  request: OutgoingRequest,
  status: number,
  location: string | undefined,
): OutgoingRequest | null {
  if (!location || ![301, 302, 303, 307, 308].includes(status)) return null;
  const url = new URL(location, request.url);
  if (request.url.protocol === 'https:' && url.protocol !== 'https:') {
    // The shop's token or a PIN would be sent unencrypted.
    throw new Error(`Redirect to an unprotected address refused: ${url.host}`);
  }
  const becomesGet = status === 303 ? request.method !== 'HEAD' : status < 303 && request.method === 'POST';
  if (!becomesGet) return { ...request, url };
  const headers = Object.entries(request.headers).filter(([name]) => !/^content-/i.test(name));
  return { url, method: 'GET', headers: Object.fromEntries(headers) };
}
