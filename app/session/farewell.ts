import type { IncomingMessage } from 'node:http';
import type { HostState } from '../host.ts';
import { errorText } from '../records/result.ts';
import { followRedirect, type Hop } from '../server/redirect.ts';
import { send, sendFollowing } from '../server/send.ts';

const TIMEOUT_MS = 10_000;
/** To https, to "www", to a new domain. */
const MAX_HOPS = 4;

/**
 * Ends on the server the sessions that were ended here: the browser still has their cookie. Nobody waits for
 * it, and what can't be said now is said when the line is back.
 */
export function createFarewell(state: HostState) {
  /** Session ids, each with the address of the server that gave it. */
  const owed = new Map<string, string>();

  async function say(sessionId: string, serverUrl: string): Promise<void> {
    owed.delete(sessionId);
    // A server may hand the same session out again at the next sign-in.
    if (sessionId === state.sessionId) return;
    try {
      await endSession(serverUrl, sessionId);
    } catch (error) {
      console.log('Сессия на сервере не завершена:', errorText(error));
      owed.set(sessionId, serverUrl);
    }
  }

  return {
    say,
    repeat(): void {
      for (const [sessionId, serverUrl] of [...owed]) void say(sessionId, serverUrl);
    },
  };
}

/** The server's sign-out knows a session by its cookie alone, and only the sign-in redirect gives that. */
async function endSession(serverUrl: string, sessionId: string): Promise<void> {
  const signal = AbortSignal.timeout(TIMEOUT_MS);
  const query = new URLSearchParams({ session_id: sessionId });
  const url = new URL(`${serverUrl}/api/cashier-app/auth-redirect?${query}`);
  let hop: Hop | null = { url, method: 'GET', headers: {} };
  for (let hops = 0; hop && hops < MAX_HOPS; hops++) {
    const { statusCode = 0, headers } = headOf(await send(hop, { signal }));
    const cookie = headers['set-cookie']?.map((line) => line.split(';')[0]).join('; ');
    if (cookie) {
      const signOut = { url: new URL('/api/session/logout', hop.url), method: 'POST', headers: { cookie } };
      headOf(await sendFollowing(signOut, { signal }));
      return;
    }
    hop = followRedirect(hop, statusCode, headers.location);
  }
}

function headOf(response: IncomingMessage): IncomingMessage {
  response.destroy();
  if (response.statusCode! >= 500) throw new Error(`HTTP ${response.statusCode}`);
  return response;
}
