/** The print helper's codes for a failure after its first byte. A host of an older version says no more than these. */
export const mayHavePrinted = (error: unknown): boolean =>
  /ERR:(WRITE_FAILED|SHORT_WRITE|WRITE_TIMEOUT)/.test(String(error ?? ''));
