import { Workplace, type WorkplaceOptions } from '../../tests/workplace.ts';

/** Runs a bench at the whole till in its real window, with a cashier signed in and the shop's catalogue at hand. */
export async function atWorkplace(
  options: WorkplaceOptions,
  bench: (place: Workplace) => Promise<void>,
): Promise<void> {
  const place = new Workplace();
  try {
    await place.open({ ...options, till: 'signed in' });
    await place.page.waitForFunction(
      `DesktopBridge.getDbInfo().then((info) => info.productsCount >= ${options.products ?? 1})`,
      null,
      { timeout: 120_000, polling: 500 },
    );
    await bench(place);
  } finally {
    await place.close();
  }
}
