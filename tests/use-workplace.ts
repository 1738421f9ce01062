import { afterAll, beforeAll } from 'vitest';
import { Workplace, type WorkplaceOptions } from './workplace.ts';

/** One workplace for the tests of a file, or of a `describe`. */
export function useWorkplace(options?: WorkplaceOptions): Workplace {
  const place = new Workplace();
  beforeAll(() => place.open(options));
  afterAll(() => place.close());
  return place;
}
