import { randomUUID } from 'node:crypto';
import { EventEmitter, once } from 'node:events';
import type { Picture } from '../../../app/printing/picture.ts';
import type { PrintedPaper } from './escpos.ts';

/** A piece of tape between two cuts. */
export interface Paper extends Picture, Partial<Pick<PrintedPaper, 'text' | 'isCut'>> {
  id: string;
  title: string;
}

export type Tape = ReturnType<typeof createTape>;

/** All papers that were printed, from the queue and from the network. */
export function createTape() {
  const papers: Paper[] = [];
  const paperEvents = new EventEmitter();
  return {
    /** Oldest first. */
    papers,
    add(picture: Picture, title: string): void {
      papers.push({ ...picture, title, id: randomUUID() });
      paperEvents.emit('paper');
    },
    /** Waits for a paper and returns it. Papers are counted from 1 since the last `tearOff`. */
    async paper(number: number, timeoutMs = 30_000): Promise<Paper> {
      const signal = AbortSignal.timeout(timeoutMs);
      while (papers.length < number) {
        await once(paperEvents, 'paper', { signal }).catch(() => {
          throw new Error(`Paper ${number} does not come: the tape has ${papers.length}`);
        });
      }
      return papers[number - 1]!;
    },
    tearOff(): void {
      papers.length = 0;
    },
  };
}
