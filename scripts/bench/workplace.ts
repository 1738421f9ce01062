import { Workplace, type WorkplaceOptions } from '../../tests/workplace.ts';

/** Runs a bench at the whole till in its real window, with a cashier signed in and the shop's catalogue at hand. */
export async function benchAtWorkplace(
  options: WorkplaceOptions,
  bench: (place: Workplace) => Promise<void>,
): Promise<void> {
  const workplace = new Workplace();
  try {
    await workplace.open({ ...options, till: 'signed in' });
    await workplace.page.waitForFunction(
      `DesktopBridge.getDbInfo().then((info) => info.productsCount >= ${options.products ?? 1})`,
      null,
      { timeout: 120_000, polling: 500 },
    );
    await bench(workplace);
  } finally {
    await workplace.close();
  }
}
