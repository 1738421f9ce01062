/**
 * True if the paper may be printed already, although sending failed. The print helper reports these codes
 * when bytes may have reached the printer. The page reads them too, because an older host does not send the
 * field `written`.
 */
export const mayHavePrinted = (error: unknown): boolean =>
  /ERR:(WRITE_FAILED|SHORT_WRITE|WRITE_TIMEOUT)/.test(String(error ?? ''));
