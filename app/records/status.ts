/**
 * Whether the till is online, as a page gets it. Pages use `online`. The other fields help to find errors.
 */
export interface OnlineStatus {
  online: boolean;
  main_online?: boolean;
  lastSync?: string | null;
  sessionRestored?: boolean;
  syncInProgress?: boolean;
  probe?: string | null;
  forced?: boolean;
}

/**
 * An event for the shop's support. The host passes it to the server's POS page, which sends it to the server.
 */
export interface DebugEvent {
  event_type: string;
  details: Record<string, unknown>;
}

/** Statistics of the local database, as `get-db-info` returns them. */
export interface DbInfo {
  productsCount: number;
  db_mode?: 'worker' | 'direct';
  isOnline?: boolean;
  /** When the local catalogue last changed. */
  lastSync?: string | null;
  /** When the till last synchronised with the server, in the shop's time zone. */
  lastSyncTime?: string | null;
  /** The same moment as an ISO text, which is valid in any time zone. */
  lastSyncAt?: string | null;
  [key: string]: unknown;
}
