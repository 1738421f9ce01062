/** The rules of a window, for `defineWindow`. They are read at every key, so a getter can change a rule. */
export interface WindowRules {
  /**
   * Runs when Escape or a touch beside the window closes it. It only cleans up, and must not count as an
   * answer to the window's question. Without `close`, the window just hides.
   */
  close?(): void;
  /**
   * Escape closes all open windows, unless one of them has another rule:
   * - `never`: this window stays open, the others close.
   * - `blocks`: this window and all windows below it stay open.
   * - `alone`: if this is the top window, only this window closes.
   * - `always`: `close` runs even if the window is not open.
   */
  escape?: 'never' | 'blocks' | 'alone' | 'always';
  /** While true, neither Escape nor a touch beside it closes the window. */
  stays?(): boolean;
  /** A touch beside the window closes it. */
  closesOnOutsideTouch?: boolean;
  /** Runs at the cashier's Enter, not at a scanner's. A text field with the cursor gets the Enter itself. */
  enter?(): void;
  tab?(): void;
  /** The field for typed digits, while this is the top window. */
  number?: NumberField;
  /**
   * Where a scan goes, and other text that is typed while no text field has the cursor. Without this rule,
   * the next open window below decides. If no open window has a rule, the text goes to the product search.
   */
  scan?: ScanTarget;
  /** The same for a code from a scanner at the serial port. */
  serial?: ScanTarget;
  /**
   * A function gets every key first while this is the top window. It returns true if it has used the key.
   * `own`: while the window is open, only its text fields and its `scan` get keys. Even Escape is ignored.
   */
  keys?: 'own' | ((event: KeyboardEvent) => boolean);
}

/** `goods` is the product search. For the function, `finished` is false if the text ended without Enter. */
export type ScanTarget = 'goods' | 'ignored' | ((code: string, finished: boolean) => void);

/**
 * A number that is typed on the keyboard or with the window's buttons. If the digits turn out to be a scan,
 * the till restores the earlier number.
 */
export interface NumberField {
  /** The id of the input element. While it is hidden, digits are ignored. */
  field: string;
  /** Gets a digit, or "." if `allowsPoint` is set. */
  press(key: string): void;
  /** Backspace. */
  erase(): void;
  /** Delete. */
  clear?(): void;
  allowsPoint?: boolean;
  /** The most digits before the point. By default 7, because the shortest barcode has 8 digits. */
  maxDigits?: number;
  /** The number is a sum of money. No sum begins with 0, so a 0 after a scan continues the earlier sum. */
  isMoney?: boolean;
  /** Enter moves money in this window. So digits that may come from a scanner always count as a scan. */
  isPayment?: boolean;
  /**
   * Called before the first of several quick keys. The returned function restores the number if the keys were
   * a scan. Without `remember`, the till erases the field and types the earlier number again.
   */
  remember?(): () => void;
  /** The notice for the cashier after a scan was ignored and removed from the number. */
  notice?: string;
}
