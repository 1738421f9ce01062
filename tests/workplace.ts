/** A cashier's whole workplace, for tests and benchmarks: a practice shop, a machine, and the till on it. */
import type { Page } from 'playwright-core';
import { type Counter, openCounter } from '../practice-shop/counter/counter.ts';
import { createShop, type Shop, type ShopOptions } from '../practice-shop/server.ts';
import { type CashierActions, cashierAt } from './road/cashier.ts';
import { type Machine, newMachine, startTill, type Till } from './till.ts';

export interface WorkplaceOptions extends Pick<ShopOptions, 'products' | 'settings'> {
  /** Adds the practice devices. Without them, printing fails immediately. */
  counter?: boolean;
  /** Changes the shop before the till starts for the first time. */
  prepare?(workplace: Workplace): void;
  /** The state of the till when the tests begin. By default it is `started`. */
  till?: 'off' | 'started' | 'paired' | 'signed in';
}

/**
 * Settings with which a till notices sooner that its connection is gone or back. A shop waits longer than a
 * test should.
 */
export const QUICK_LINK = { fail_step_ms: 1000, upload_on_first_ok: true, doubt_probe: true };

/** Use the fields only after `open`. `till`, `page` and `cashier` belong to the latest start of the till. */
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
    // The shop has the time zone of this computer. Otherwise the till and the shop would have different dates
    // for some hours.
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

  /** Starts the program on this machine, for the first time or again. */
  async start(env: Machine['env'] = {}): Promise<void> {
    this.till = await startTill({ ...this.machine, env: { ...this.machine.env, ...env } });
  }

  /** Also works after an `open` that failed halfway. */
  async close(): Promise<void> {
    await this.till?.kill();
    await this.shop?.close();
    this.machine?.remove();
  }
}
