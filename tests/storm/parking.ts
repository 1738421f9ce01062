/**
 * Parked receipts in the storm: customers leave their goods and come back for them. This uses the page's own
 * code for parked receipts, over the same bad connection.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { CartLine } from '../../app/records/cart-line.ts';
import type { Reply, RequestOptions } from '../../app/renderer/pos/lib/reply.ts';
import { listOnTill, syncParkedList } from '../../app/renderer/pos/scripts/pos-pending/shelf/list.ts';
import {
  type ParkingRequest,
  parkOnServer,
  parkOnTill,
  takeBackParking,
} from '../../app/renderer/pos/scripts/pos-pending/shelf/park.ts';
import {
  createParkedStore,
  type ParkedEntry,
} from '../../app/renderer/pos/scripts/pos-pending/shelf/parked-store.ts';
import {
  restoreFromServer,
  restoreFromTill,
} from '../../app/renderer/pos/scripts/pos-pending/shelf/restore-or-delete.ts';
import { readRows } from '../../app/renderer/pos/scripts/pos-pending/shelf/rows.ts';
import { uploadParkedReceipts } from '../../app/renderer/pos/scripts/pos-pending/shelf/upload.ts';
import type { Child } from './child.ts';

/**
 * Below the shop's limit, because the shop still counts a restored receipt until the till has reported its
 * removal.
 */
const MAX_PARKED = 5;
const REQUEST_TIMEOUT_MS = 1500;

export function startParking(till: Child, shopUrl: string, session: string) {
  /**
   * A real page ends together with its host, so it never sees a request fail because the host has died. This
   * simulated page stays, so it waits for the next host.
   */
  const hostRequest =
    (name: string) =>
    async (...args: unknown[]): Promise<never> => {
      for (;;) {
        const answer = await till.ask<{ success: boolean }>(name, ...args).catch(() => null);
        if (answer?.success) return answer as never;
        await wait(20);
      }
    };
  const parkedStore = createParkedStore({
    host: {
      savePendingReceiptOffline: hostRequest('save-pending-receipt-offline'),
      getPendingReceiptsOffline: hostRequest('get-pending-receipts-offline'),
      deletePendingReceiptOffline: hostRequest('delete-pending-receipt-offline'),
      markPendingConsumedOffline: hostRequest('mark-pending-consumed-offline'),
    },
    ask: (path, options) => sendRequest(shopUrl + path, session, options),
    track() {},
  });
  /** By customer: how often the customer has got the goods. */
  const timesServed = new Map<string, number>();
  const customerOf = ({ items }: { items: CartLine[] }) => items[0]!.name;
  const countServed = (customer: string) => timesServed.set(customer, (timesServed.get(customer) ?? 0) + 1);
  let parkedCount = 0;
  let isStopped = false;

  async function parkGoods(): Promise<void> {
    const name = `Покупатель ${++parkedCount}`;
    const items = [{ product_id: 1, name, price: 100, quantity: 1 }];
    const parkingRequest: ParkingRequest = {
      row: { receipt_number: `OFF-${parkedCount}`, client_token: `storm-${parkedCount}`, synced: 0, items },
    };
    const parking =
      Math.random() < 0.5
        ? parkOnTill(parkedStore, parkingRequest)
        : parkOnServer(parkedStore, parkingRequest, REQUEST_TIMEOUT_MS);
    if (Math.random() < 0.1) {
      // The customer decides to pay while the request to park the receipt is still running.
      await takeBackParking(parkedStore, parkingRequest);
      await parking;
      countServed(name);
    } else if ((await parking).number) timesServed.set(name, 0);
  }

  async function restoreGoods(entry: ParkedEntry): Promise<void> {
    // Wait for a random time, so that an upload can run at the same moment.
    await wait(Math.random() * 20);
    const here =
      (entry.is_offline || Math.random() < 0.3) && (await restoreFromTill(parkedStore, entry, false));
    const { goods } = here || (await restoreFromServer(parkedStore, entry, false));
    if (goods) countServed(customerOf(goods));
  }

  async function parkAndRestore(): Promise<void> {
    const uploads: Promise<unknown>[] = [];
    while (!isStopped) {
      const { entries } = await (Math.random() < 0.3 ? listOnTill(parkedStore) : syncParkedList(parkedStore));
      if (Math.random() < 0.5) uploads.push(uploadParkedReceipts(parkedStore));
      const entry = entries[Math.floor(Math.random() * entries.length)];
      await (entry && (entries.length >= MAX_PARKED || Math.random() < 0.4)
        ? restoreGoods(entry)
        : parkGoods());
    }
    await Promise.all(uploads);
  }
  const running = parkAndRestore();

  return {
    /**
     * Waits until the shop works again. Then each customer must have got the goods once, or must find them
     * once in the shop's list of parked receipts.
     */
    async end() {
      isStopped = true;
      await running;
      const isSettled = async () => (await readRows(parkedStore))!.every(({ synced }) => synced === 1);
      let listed = await syncParkedList(parkedStore);
      for (let tries = 0; tries < 20 && !(listed.max && (await isSettled())); tries++) {
        await uploadParkedReceipts(parkedStore);
        listed = await syncParkedList(parkedStore);
      }
      for (const entry of listed.entries) if (!entry.is_offline) countServed(customerOf(entry));
      const customersWhere = (fits: (times: number) => boolean) =>
        [...timesServed].filter(([, times]) => fits(times)).map(([customer]) => customer);
      return {
        customers: timesServed.size,
        lost: customersWhere((times) => times === 0),
        doubled: customersWhere((times) => times > 1),
      };
    },
  };
}

export async function sendRequest<Fields>(
  url: string,
  session: string,
  { body, method }: RequestOptions = {},
): Promise<Reply<Fields>> {
  try {
    const response = await fetch(url, {
      method: method ?? (body ? 'POST' : 'GET'),
      headers: {
        cookie: `torvel_session=${session}`,
        ...(body && { 'content-type': 'application/json' }),
      },
      body: JSON.stringify(body),
      signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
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
