/** Starts one browser for all tests of a file. */
import { afterAll, afterEach, beforeAll } from 'vitest';
import { startShiftTills } from './shift-till.ts';
import { startTills } from './till.ts';

/** Opens pages with a fake host and a fake server. */
export const useTills = () => shareBrowserInFile(startTills);

/** Opens the POS page of a practice shop. Each page gets a new shop. */
export const useShiftTills = () => shareBrowserInFile(startShiftTills);

function shareBrowserInFile<Asked extends unknown[], Opened>(
  start: () => Promise<{ open(...asked: Asked): Opened; throwPageErrors?(): void; stop(): Promise<void> }>,
): { open(...asked: Asked): Opened } {
  let tills: Awaited<ReturnType<typeof start>>;
  beforeAll(async () => {
    tills = await start();
  });
  // Throw the page's errors here. Otherwise the next test would fail for them, pass on its second try, and so
  // hide them.
  afterEach(() => tills.throwPageErrors?.());
  afterAll(() => tills.stop());
  return { open: (...asked) => tills.open(...asked) };
}
