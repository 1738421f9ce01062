/*
 * Breaks the till, the shop and the line between them, over and over. The loop begins as soon as
 * `startDisasters` is called and goes through the disasters in shuffled rounds, one at a time.
 * `end` lets the current one finish, so that what it killed or cut is started or mended again, and
 * returns how often each happened.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { Fault } from '../../practice-shop/faults.ts';
import type { Child } from './child.ts';
import type { createLine } from './line.ts';

interface StormTargets {
  till: Child;
  shop: Child;
  line: Awaited<ReturnType<typeof createLine>>;
}

const FAULTS: Fault[] = ['lost-answer', 'head-only', 'cut-body', 'not-json', 'html-502', 'refuse', 'silence'];

/** Causes one disaster after the other until `end`, in random order and at random moments. */
export function startDisasters({ till, shop, line }: StormTargets) {
  const disasters: Record<string, () => Promise<unknown>> = {
    async 'till killed'() {
      await till.kill();
      await till.start();
    },
    async 'database thread killed'() {
      await till.ask('killWorker');
    },
    async 'shop killed'() {
      await shop.kill();
      await wait(Math.random() * 200);
      await shop.start();
    },
    async 'line cut'() {
      line.cut();
      await wait(Math.random() * 400);
      line.mend();
    },
    async 'shop answers wrongly'() {
      const fault = FAULTS[Math.floor(Math.random() * FAULTS.length)];
      await shop.ask('misbehave', { path: '/api/cashier-app/sync*', fault, times: 3 });
      await shop.ask('misbehave', { path: '/api/pos/*', fault, times: 2 });
    },
  };
  const counts = Object.fromEntries(Object.keys(disasters).map((name) => [name, 0]));
  let isStopped = false;

  async function causeDisasters(): Promise<void> {
    while (!isStopped) {
      // Each round has every disaster once, so one full round is enough for `hasEachHappened`.
      const round = Object.keys(disasters).sort(() => Math.random() - 0.5);
      for (const name of round) {
        if (isStopped) return;
        await wait(Math.random() * 400);
        // The worst moments are those when the shop has booked a record, but the till does not know it yet.
        if (Math.random() < 0.5) {
          // Without the one-second limit, the loop would hang here whenever the till has nothing
          // to upload.
          await Promise.race([line.nextUpload(), wait(1000)]);
          await wait(Math.random() * 20);
        }
        await disasters[name]!();
        counts[name]!++;
      }
    }
  }
  const running = causeDisasters();

  return {
    hasEachHappened: () => Object.values(counts).every((count) => count > 0),
    async end() {
      isStopped = true;
      // The loop may still be waiting before a disaster, which then happens in full before this
      // resolves.
      await running;
      // Faults are set for two or three requests, so some can be left over.
      await shop.ask('behave');
      return counts;
    },
  };
}
