/** The online state as pages receive it; they act on `online`, the rest serves diagnostics. */
export interface OnlineStatus {
  online: boolean;
  main_online?: boolean;
  lastSync?: string | null;
  sessionRestored?: boolean;
  syncInProgress?: boolean;
  probe?: string | null;
  forced?: boolean;
}

/** A telemetry event on its way to the online POS page, whose tracker sends it to the server. */
export interface DebugEvent {
  event_type: string;
  details: Record<string, unknown>;
}

/** Statistics of the local database, as `get-db-info` answers them. */
export interface DbInfo {
  productsCount: number;
  db_mode?: 'worker' | 'direct';
  isOnline?: boolean;
  /** The last real change of the catalogue. */
  lastSync?: string | null;
  /** The last look at the server, in the shop's time. */
  lastSyncTime?: string | null;
  /** The same moment in ISO form, which holds in any zone. */
  lastSyncAt?: string | null;
  [key: string]: unknown;
}
