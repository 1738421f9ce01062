/** One browser for all tests of a file. */
import { afterAll, beforeAll } from 'vitest';
import { startShiftTills } from './shift-till.ts';
import { startTills } from './till.ts';

/** Pages with a fake host and fake answers of the shop. */
export const useTills = () => forTheFile(startTills);

/** The server's page on a practice shop of its own. */
export const useShiftTills = () => forTheFile(startShiftTills);

function forTheFile<Asked extends unknown[], Opened>(
  start: () => Promise<{ open(...asked: Asked): Opened; stop(): Promise<void> }>,
): { open(...asked: Asked): Opened } {
  let tills: Awaited<ReturnType<typeof start>>;
  beforeAll(async () => {
    tills = await start();
  });
  afterAll(() => tills.stop());
  return { open: (...asked) => tills.open(...asked) };
}
