import { type PrinterCondition, type Trouble, troubles } from './troubles.ts';

export interface PrintJob {
  id: number;
  title: string;
  format: string;
  copies: number;
  document: Uint8Array;
  /** Milliseconds since 1970, with a fraction. */
  queuedAt: number;
}

export type PrintQueue = ReturnType<typeof createPrintQueue>;

/** Some troubles of the printer keep the jobs in this queue. When the trouble ends, all are printed. */
export function createPrintQueue(print: (job: PrintJob) => void) {
  const waiting: PrintJob[] = [];
  let trouble: Trouble = 'none';
  let lastId = 0;
  const condition = (): PrinterCondition => troubles[trouble];

  function printWaiting(): void {
    if (!condition().heldJobState) for (const job of waiting.splice(0)) print(job);
  }

  return {
    waiting,
    condition,
    trouble: () => trouble,
    setTrouble(next: Trouble): void {
      trouble = next;
      printWaiting();
    },
    add(job: Omit<PrintJob, 'id' | 'queuedAt'>): number {
      waiting.push({ ...job, id: ++lastId, queuedAt: performance.timeOrigin + performance.now() });
      // Like a real queue, answer the till first and print afterwards.
      setImmediate(printWaiting);
      return lastId;
    },
  };
}
