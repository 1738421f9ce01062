import { Workplace, type WorkplaceOptions } from '../../tests/workplace.ts';

/**
 * Runs a benchmark with the whole till in its real window. Before it starts, a cashier has signed in and the
 * catalogue is downloaded.
 */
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
