/** Customers who leave their goods and come back for them, through the page's own shelf and the same bad line. */
import { setTimeout as wait } from 'node:timers/promises';
import type { CartLine } from '../../app/records/cart-line.ts';
import type { Question, Reply } from '../../app/renderer/pos/lib/reply.ts';
import { list, listHere } from '../../app/renderer/pos/scripts/pos-pending/shelf/list.ts';
import {
  type Hold,
  park,
  parkHere,
  takeBack,
} from '../../app/renderer/pos/scripts/pos-pending/shelf/park.ts';
import { readRows } from '../../app/renderer/pos/scripts/pos-pending/shelf/rows.ts';
import { createShelf, type Entry } from '../../app/renderer/pos/scripts/pos-pending/shelf/shelf.ts';
import { restore, restoreHere } from '../../app/renderer/pos/scripts/pos-pending/shelf/take.ts';
import { upload } from '../../app/renderer/pos/scripts/pos-pending/shelf/upload.ts';
import type { Child } from './child.ts';

/** Below the shop's limit, which also counts the receipts whose tombstones are still on their way. */
const MOST_WAITING = 5;
const PATIENCE_MS = 1500;

export function startParking(till: Child, shopUrl: string, session: string) {
  /** A page does not outlive its host, so it never sees the host die: this one waits for the next. */
  const request =
    (name: string) =>
    async (...args: unknown[]): Promise<never> => {
      for (;;) {
        const answer = await till.ask<{ success: boolean }>(name, ...args).catch(() => null);
        if (answer?.success) return answer as never;
        await wait(20);
      }
    };
  const shelf = createShelf({
    host: {
      savePendingReceiptOffline: request('save-pending-receipt-offline'),
      getPendingReceiptsOffline: request('get-pending-receipts-offline'),
      deletePendingReceiptOffline: request('delete-pending-receipt-offline'),
      markPendingConsumedOffline: request('mark-pending-consumed-offline'),
    },
    ask: (path, question) => ask(shopUrl + path, session, question),
    track() {},
  });
  /** By customer: how often he has got his goods. */
  const served = new Map<string, number>();
  const customerOf = ({ items }: { items: CartLine[] }) => items[0]!.name;
  const serve = (customer: string) => served.set(customer, (served.get(customer) ?? 0) + 1);
  let holds = 0;
  let isOver = false;

  async function leave(): Promise<void> {
    const name = `Покупатель ${++holds}`;
    const items = [{ product_id: 1, name, price: 100, quantity: 1 }];
    const hold: Hold = {
      row: { receipt_number: `OFF-${holds}`, client_token: `storm-${holds}`, synced: 0, items },
    };
    const parking = Math.random() < 0.5 ? parkHere(shelf, hold) : park(shelf, hold, PATIENCE_MS);
    if (Math.random() < 0.1) {
      // He has found his wallet, and pays while the hold is on its way.
      await takeBack(shelf, hold);
      await parking;
      serve(name);
    } else if ((await parking).number) served.set(name, 0);
  }

  async function comeBack(entry: Entry): Promise<void> {
    // Long enough for an upload to leave.
    await wait(Math.random() * 20);
    const here = (entry.is_offline || Math.random() < 0.3) && (await restoreHere(shelf, entry, false));
    const { goods } = here || (await restore(shelf, entry, false));
    if (goods) serve(customerOf(goods));
  }

  async function run(): Promise<void> {
    const uploads: Promise<unknown>[] = [];
    while (!isOver) {
      const { entries } = await (Math.random() < 0.3 ? listHere(shelf) : list(shelf));
      if (Math.random() < 0.5) uploads.push(upload(shelf));
      const entry = entries[Math.floor(Math.random() * entries.length)];
      await (entry && (entries.length >= MOST_WAITING || Math.random() < 0.4) ? comeBack(entry) : leave());
    }
    await Promise.all(uploads);
  }
  const running = run();

  return {
    /** Once the shop is well again, everybody has his goods or finds them on its list: one of the two, and once. */
    async end() {
      isOver = true;
      await running;
      const isSettled = async () => (await readRows(shelf))!.every(({ synced }) => synced === 1);
      let listed = await list(shelf);
      for (let tries = 0; tries < 20 && !(listed.max && (await isSettled())); tries++) {
        await upload(shelf);
        listed = await list(shelf);
      }
      for (const entry of listed.entries) if (!entry.is_offline) serve(customerOf(entry));
      const who = (fits: (times: number) => boolean) =>
        [...served].filter(([, times]) => fits(times)).map(([customer]) => customer);
      return { held: served.size, lost: who((times) => times === 0), doubled: who((times) => times > 1) };
    },
  };
}

export async function ask<Fields>(
  url: string,
  session: string,
  { body, method }: Question = {},
): Promise<Reply<Fields>> {
  try {
    const response = await fetch(url, {
      method: method ?? (body ? 'POST' : 'GET'),
      headers: { cookie: `torvel_session=${session}` },
      body: JSON.stringify(body),
      signal: AbortSignal.timeout(PATIENCE_MS),
    });
    const { ok, status } = response;
    return {
      ok,
      status,
      answer: (await response.json()) as Reply<Fields>['answer'],
      failure: null,
      signedOut: false,
    };
  } catch (error) {
    return { ok: false, status: 0, answer: {}, failure: error as Error, signedOut: false };
  }
}
