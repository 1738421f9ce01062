import type { operations } from './operations/index.ts';

type Operations = typeof operations;

/** A database operation without its first argument, which the store fills in itself. */
type AsyncOperation<Operation> = Operation extends (db: never, ...args: infer Args) => infer Answer
  ? (...args: Args) => Promise<Awaited<Answer>>
  : never;

/**
 * The local database as the host calls it: every operation by its name, each one a promise, whether it
 * runs in the worker thread or on the host's own event loop.
 */
export type LocalDatabase = { [Name in keyof Operations]: AsyncOperation<Operations[Name]> } & {
  init(): Promise<void>;
  close(): Promise<{ success: boolean }>;
  getDbMode(): Promise<'worker' | 'direct'>;
  /** Grows whenever the database was read from disk afresh: what a caller remembers of it is then void. */
  getDbGeneration(): number;
};
