import { startConnectivityLog } from './connectivity-log.ts';

/** Records lost connections, for the shop's report about the connections of its tills. */
export const posConn = startConnectivityLog();
