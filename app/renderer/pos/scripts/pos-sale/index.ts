/** A paid receipt becomes a sale, once: see `completeSale`. */
Object.assign(globalThis, { isProcessingSale: false } satisfies Partial<typeof globalThis>);

export { completeSale } from './complete.ts';
