/** One browser for all tests of a file. */
import { afterAll, afterEach, beforeAll } from 'vitest';
import { startShiftTills } from './shift-till.ts';
import { startTills } from './till.ts';

/** Pages with a fake host and fake answers of the shop. */
export const useTills = () => forTheFile(startTills);

/** The server's page on a practice shop of its own. */
export const useShiftTills = () => forTheFile(startShiftTills);

function forTheFile<Asked extends unknown[], Opened>(
  start: () => Promise<{ open(...asked: Asked): Opened; throwPageErrors?(): void; stop(): Promise<void> }>,
): { open(...asked: Asked): Opened } {
  let tills: Awaited<ReturnType<typeof start>>;
  beforeAll(async () => {
    tills = await start();
  });
  // The next test must not fail for these errors: it would pass on its second try, and so hide them.
  afterEach(() => tills.throwPageErrors?.());
  afterAll(() => tills.stop());
  return { open: (...asked) => tills.open(...asked) };
}
