export interface BrowserCashier {
  id: number;
  display_name: string;
  has_pin: boolean;
  is_locked: boolean;
}

export interface Register {
  id: number;
  name: string;
}

// The server's page may declare these with `const`. Such constants are not properties of `window`.
declare const CASHIERS: BrowserCashier[] | undefined;
declare const REGISTERS: Register[] | undefined;

export function cashiers(): BrowserCashier[] {
  return typeof CASHIERS === 'undefined' ? [] : (CASHIERS ?? []);
}

export function registers(): Register[] {
  return typeof REGISTERS === 'undefined' ? [] : (REGISTERS ?? []);
}
