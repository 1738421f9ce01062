import { type Condition, type Trouble, troubles } from './troubles.ts';

export interface Job {
  id: number;
  title: string;
  format: string;
  copies: number;
  document: Uint8Array;
  /** Milliseconds since 1970, with their fraction. */
  queuedAt: number;
}

export type Queue = ReturnType<typeof createQueue>;

/** Jobs wait here for as long as the printer has a trouble that holds them, and all come out when it ends. */
export function createQueue(print: (job: Job) => void) {
  const waiting: Job[] = [];
  let trouble: Trouble = 'none';
  let lastId = 0;
  const condition = (): Condition => troubles[trouble];

  function advance(): void {
    if (!condition().holds) for (const job of waiting.splice(0)) print(job);
  }

  return {
    waiting,
    condition,
    trouble: () => trouble,
    suffer(next: Trouble): void {
      trouble = next;
      advance();
    },
    add(job: Omit<Job, 'id' | 'queuedAt'>): number {
      waiting.push({ ...job, id: ++lastId, queuedAt: performance.timeOrigin + performance.now() });
      // Like a real queue it answers first, and prints then.
      setImmediate(advance);
      return lastId;
    },
  };
}
