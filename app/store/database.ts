import type { operations } from './operations/index.ts';

type Operations = typeof operations;

/**
 * A database operation as other modules call it: without the first argument, the `Store`, and with a promise
 * as its result.
 */
type AsyncOperation<Operation> = Operation extends (db: never, ...args: infer Args) => infer Answer
  ? (...args: Args) => Promise<Awaited<Answer>>
  : never;

/**
 * The local database as the host's modules use it. Every operation returns a promise, whether it runs in the
 * worker thread or in the host's own thread.
 */
export type LocalDatabase = { [Name in keyof Operations]: AsyncOperation<Operations[Name]> } & {
  init(): Promise<void>;
  close(): Promise<{ success: boolean }>;
  getDbMode(): Promise<'worker' | 'direct'>;
  /**
   * Grows each time the database is opened. Callers must then forget what they remember about its contents.
   */
  getDbGeneration(): number;
};
