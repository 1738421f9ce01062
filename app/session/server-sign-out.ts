import type { IncomingMessage } from 'node:http';
import type { HostState } from '../host.ts';
import { errorText } from '../records/result.ts';
import { type OutgoingRequest, redirectedRequest } from '../server/redirect.ts';
import { sendRequest, sendWithRedirects } from '../server/send-request.ts';

const TIMEOUT_MS = 10_000;
/** The first request and up to three redirects: to https, to "www" and to a new domain. */
const MAX_REQUESTS = 4;

/**
 * Ends sessions on the server after the till has ended them. Otherwise they would stay valid, and the browser
 * still has their cookie. Nobody has to wait for this. What fails now is tried again when the connection is
 * back.
 */
export function createServerSignOut(state: HostState) {
  /** Session ids, each with the address of the server that created it. */
  const failedSignOuts = new Map<string, string>();

  async function endServerSession(sessionId: string, serverUrl: string): Promise<void> {
    failedSignOuts.delete(sessionId);
    // The server may have used the same session for the next sign-in. Then it must not end.
    if (sessionId === state.sessionId) return;
    try {
      await requestSignOut(serverUrl, sessionId);
    } catch (error) {
      console.log('Сессия на сервере не завершена:', errorText(error));
      failedSignOuts.set(sessionId, serverUrl);
    }
  }

  return {
    endServerSession,
    retryFailed(): void {
      for (const [sessionId, serverUrl] of [...failedSignOuts]) void endServerSession(sessionId, serverUrl);
    },
  };
}

/**
 * Signs out on the server. The server recognises a session only by its cookie, and sends this cookie only
 * with the redirect that opens its POS page. So this function requests the redirect first.
 */
async function requestSignOut(serverUrl: string, sessionId: string): Promise<void> {
  const signal = AbortSignal.timeout(TIMEOUT_MS);
  const query = new URLSearchParams({ session_id: sessionId });
  const url = new URL(`${serverUrl}/api/cashier-app/auth-redirect?${query}`);
  let request: OutgoingRequest | null = { url, method: 'GET', headers: {} };
  for (let requestCount = 0; request && requestCount < MAX_REQUESTS; requestCount++) {
    const { statusCode = 0, headers } = closeAndCheckResponse(await sendRequest(request, { signal }));
    const cookie = headers['set-cookie']?.map((line) => line.split(';')[0]).join('; ');
    if (cookie) {
      const signOut = {
        url: new URL('/api/session/logout', request.url),
        method: 'POST',
        headers: { cookie },
      };
      closeAndCheckResponse(await sendWithRedirects(signOut, { signal }));
      return;
    }
    request = redirectedRequest(request, statusCode, headers.location);
  }
}

function closeAndCheckResponse(response: IncomingMessage): IncomingMessage {
  response.destroy();
  if (response.statusCode! >= 500) throw new Error(`HTTP ${response.statusCode}`);
  return response;
}
