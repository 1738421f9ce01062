import { wholeNumberInRange } from '../link/conn-params.ts';

/** The server's settings for the reference bundle. They come with every successful probe. */
export interface SyncParams {
  readonly bundle: boolean;
  /**
   * For this time after a complete download, the till sends the marks of its lists, and gets only changed
   * lists. Then it downloads all lists completely again.
   */
  readonly full_every_ms: number;
}

export const SYNC_PARAM_DEFAULTS: SyncParams = { bundle: false, full_every_ms: 600_000 };

/** If the server sends nothing usable, the defaults apply. */
export function readSyncParams(raw: unknown): SyncParams {
  if (typeof raw !== 'object' || raw === null || Array.isArray(raw)) return SYNC_PARAM_DEFAULTS;
  const sent = raw as Record<string, unknown>;
  return {
    bundle: sent.bundle === true,
    full_every_ms:
      wholeNumberInRange(sent.full_every_ms, 120_000, 3_600_000) ?? SYNC_PARAM_DEFAULTS.full_every_ms,
  };
}
