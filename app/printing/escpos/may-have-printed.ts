/**
 * True if the paper may be printed although sending failed. The print helper reports these codes when bytes
 * may have reached the printer. An older host sends only the code, without `written`.
 */
export const mayHavePrinted = (error: unknown): boolean =>
  /ERR:(WRITE_FAILED|SHORT_WRITE|WRITE_TIMEOUT)/.test(String(error ?? ''));
