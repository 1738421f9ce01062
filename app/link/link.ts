/*
 * Wires the connection check together: the probe loop, the handler of its results and the page
 * requests all work on one automaton over the host's state. Regular probes begin only with
 * `start`, while a page can ask for one before that.
 */
import { type Host, type Link, SYNC_SETTINGS } from '../host.ts';
import { countAsShopWork } from '../sync/shop-work.ts';
import { connForceState, connMonoNow, startingAutomaton } from './automaton.ts';
import { checkConnection, type ProbeHost } from './connect-probe.ts';
import { onlineStatusHandlers } from './online-status.ts';
import { createProbeLoop } from './probe-loop.ts';
import { createProbeHandler, type TransitionHost } from './transitions.ts';

/** Decides whether the till is online, and starts or stops uploads and syncs when this changes. */
export function createLink(host: ProbeHost & TransitionHost & Pick<Host, 'handle'>): Link {
  const conn = startingAutomaton(host.state);
  const { probe, afterProbe } = countAsShopWork(host.state, {
    probe: () => checkConnection(host, conn),
    afterProbe: createProbeHandler(host, conn),
  });
  const loop = createProbeLoop(conn, probe, afterProbe);
  // `probe` is passed beside the loop, because a page outside the POS sets the state from a single
  // probe.
  host.handle(onlineStatusHandlers(host, conn, loop, probe));

  return {
    checkConnection: probe,
    runConnProbe: loop.runConnProbe,
    connForceState: (ok) => connForceState(conn, ok, connMonoNow()),
    start: () => loop.scheduleConnProbe(SYNC_SETTINGS.checkIntervalMs),
  };
}
