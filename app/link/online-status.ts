import type { RequestHandlers } from '../bridge/contract.ts';
import type { Host } from '../host.ts';
import { type Automaton, connForceState, connMonoNow } from './automaton.ts';
import type { ProbeLoop } from './probe-loop.ts';

const CONN_DOUBT_GAP_MS = 2_000;
/**
 * If a page got no answer but the probe was good, the server is only slow. Pages then can't start another
 * probe during this time. Otherwise a slow server would get a probe with every scan.
 */
const CONN_DOUBT_OK_BACKOFF_MS = 20_000;

/**
 * The bridge requests by which a page asks whether the till is online, starts a probe, or reports that the
 * server did not answer.
 */
export function onlineStatusHandlers(
  host: Pick<Host, 'state' | 'window'>,
  conn: Automaton,
  loop: ProbeLoop,
  checkConnection: () => Promise<boolean>,
): RequestHandlers {
  const { state } = host;
  let connDoubtLastMono = Number.NEGATIVE_INFINITY;
  let connDoubtQuietUntilMono = Number.NEGATIVE_INFINITY;

  return {
    'get-online-status': () => ({ online: isEffectivelyOnline() }),

    'check-connection': async () => {
      if (isPosPage()) {
        const { ok } = await loop.runConnProbe();
        console.log('check-connection: проба =', ok, ', статус кассы =', state.isOnline);
        return { online: ok, main_online: isEffectivelyOnline() };
      }
      // Nobody is selling, because no POS page is open. The next page depends on the state, so one probe
      // decides.
      connForceState(conn, await checkConnection(), connMonoNow());
      console.log('check-connection (страница запуска): isOnline =', state.isOnline);
      return { online: state.isOnline };
    },

    'conn-doubt': () => {
      const now = connMonoNow();
      if (!mayProbeOnDoubt(now)) return { probed: false };
      connDoubtLastMono = now;
      void loop.runConnProbe().then(({ ok }) => {
        if (ok) connDoubtQuietUntilMono = connMonoNow() + CONN_DOUBT_OK_BACKOFF_MS;
      });
      return { probed: true };
    },

    'toggle-force-offline': () => {
      state.forceOffline = !state.forceOffline;
      const answer = { forceOffline: state.forceOffline, online: isEffectivelyOnline() };
      console.log('Force offline:', answer.forceOffline, '-> effective online:', answer.online);
      host.window.push('online-status-changed', { online: answer.online, forced: answer.forceOffline });
      return answer;
    },
  };

  function isEffectivelyOnline(): boolean {
    return state.isOnline && !state.forceOffline;
  }

  function isPosPage(): boolean {
    const url = host.window.current()?.url() ?? '';
    return /^https?:/i.test(url) || host.window.isOnPosOfflinePage();
  }

  /**
   * Whether a page that got no answer may start a probe. After a failed probe it may not: the till then
   * probes often by itself, and more probes would take it offline earlier than the server's settings allow.
   */
  function mayProbeOnDoubt(now: number): boolean {
    return (
      conn.params.doubt_probe &&
      isEffectivelyOnline() &&
      conn.consecutiveConnectionFailures === 0 &&
      now - connDoubtLastMono >= CONN_DOUBT_GAP_MS &&
      now >= connDoubtQuietUntilMono &&
      !loop.isProbing() &&
      now - (conn.connLastProbeDoneMono ?? Number.NEGATIVE_INFINITY) >= CONN_DOUBT_GAP_MS
    );
  }
}
