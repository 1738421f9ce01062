import { startConnectivityLog } from './connectivity-log.ts';

/** The log of connection drops, for the shop's report on its tills' links. */
export const posConn = startConnectivityLog();
