import { afterAll, beforeAll, beforeEach } from 'vitest';
import { Workplace, type WorkplaceOptions } from './workplace.ts';

/** Opens one workplace for all tests of a file, or of a `describe`. */
export function useWorkplace(options?: WorkplaceOptions): Workplace {
  const workplace = new Workplace();
  let firstTest: string | undefined;
  beforeAll(() => workplace.open(options));
  beforeEach(async ({ task }) => {
    firstTest ??= task.id;
    // If a failed test is repeated, only the first test of the file gets a new workplace. Later tests may
    // need what earlier tests did.
    if (task.id !== firstTest || !task.result?.retryCount) return;
    await workplace.close();
    await workplace.open(options);
  });
  afterAll(() => workplace.close());
  return workplace;
}
