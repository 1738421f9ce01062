/** A cashier's whole workplace, for the tests and the benches: a practice shop, a machine and the till on it. */
import type { Page } from 'playwright-core';
import { type Counter, openCounter } from '../practice-shop/counter/counter.ts';
import { createShop, type Shop, type ShopOptions } from '../practice-shop/server.ts';
import { type CashierActions, cashierAt } from './road/cashier.ts';
import { type Machine, newMachine, startTill, type Till } from './till.ts';

export interface WorkplaceOptions extends Pick<ShopOptions, 'products' | 'settings'> {
  /** With the practice devices. Without them a print fails at once. */
  counter?: boolean;
  /** What the shop has done before the till first starts. */
  prepare?(workplace: Workplace): void;
  /** How far the till is brought; `started` unless told otherwise. */
  till?: 'off' | 'started' | 'paired' | 'signed in';
}

/** Rules by which a till notices soon that its line is gone or back: a test need not wait as long as a shop does. */
export const QUICK_LINK = { fail_step_ms: 1000, upload_on_first_ok: true, doubt_probe: true };

/** Its parts are there between `open` and `close`; `till`, `page` and `cashier` are those of the latest start. */
export class Workplace {
  shop!: Shop;
  counter!: Counter;
  machine!: Machine;
  till!: Till;

  get page(): Page {
    return this.till.page;
  }

  get cashier(): CashierActions {
    return cashierAt(this.page);
  }

  async open({
    counter,
    prepare,
    till = 'started',
    settings,
    products,
  }: WorkplaceOptions = {}): Promise<void> {
    // A till stands in its shop: elsewhere the two would have different days for some hours.
    const { timeZone } = Intl.DateTimeFormat().resolvedOptions();
    this.shop = await createShop({ products, settings: { timezone: timeZone, ...settings } });
    if (counter) this.counter = await openCounter(this.shop);
    prepare?.(this);
    this.machine = await newMachine(this.shop, this.counter);
    if (till === 'off') return;
    await this.start();
    if (till === 'started') return;
    await this.cashier.pair(this.shop);
    if (till === 'signed in') await this.cashier.signIn();
  }

  /** The program once more, on the same machine. */
  async start(env: Machine['env'] = {}): Promise<void> {
    this.till = await startTill({ ...this.machine, env: { ...this.machine.env, ...env } });
  }

  /** Also after an `open` that failed halfway. */
  async close(): Promise<void> {
    await this.till?.kill();
    await this.shop?.close();
    this.machine?.remove();
  }
}
