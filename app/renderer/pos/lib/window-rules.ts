/** What a window tells `defineWindow`. Rules are read at every key: one that changes is written as a getter. */
export interface WindowRules {
  /** Run by Escape and by a touch beside the window, so it only cleans up. Without it the window just hides. */
  close?(): void;
  /**
   * Escape closes all windows, unless one says otherwise:
   * - `never`: this one stays, the others close;
   * - `blocks`: this one stays, and so do all below it;
   * - `alone`: while it is the upper one, only this one closes;
   * - `always`: `close` runs even when the window is not open.
   */
  escape?: 'never' | 'blocks' | 'alone' | 'always';
  /** While true, neither Escape nor a touch beside it closes the window. */
  isLocked?(): boolean;
  /** A touch beside the window closes it. */
  closesOnOutsideTouch?: boolean;
  /** A hand's Enter, never a scanner's. Without it Enter does nothing. A text field with the cursor keeps its own. */
  enter?(): void;
  tab?(): void;
  /** Takes typed digits while no window stands over this one. */
  number?: NumberField;
  /** Where keys go that no field takes. Unsaid: where the window below sends them, in the end to the goods. */
  scan?: ScanTarget;
  /** The same for a code from the serial port. */
  serial?: ScanTarget;
  /**
   * A function sees every key first while the window is the upper one, and answers true when it took it.
   * `own`: while the window is open, keys reach its text fields and its `scan`, nothing else, not even Escape or F1.
   */
  keys?: 'own' | ((event: KeyboardEvent) => boolean);
}

/** `finished` is false when the keys ended without Enter. */
export type ScanTarget = 'goods' | 'ignored' | ((code: string, finished: boolean) => void);

/** A number that is typed on the keyboard as on the window's own keys. A scan is taken back out of it. */
export interface NumberField {
  /** The id of its input. While that is hidden, digits go nowhere. */
  field: string;
  /** A digit of any layout, or "." where `allowsPoint` is set. */
  press(key: string): void;
  /** Backspace. */
  erase(): void;
  /** Delete. */
  clear?(): void;
  allowsPoint?: boolean;
  /** The most digits before the point; 7 when unsaid, for the shortest barcode has 8. */
  maxDigits?: number;
  /** No sum begins with a 0: behind a code it goes on with the one before. */
  isMoney?: boolean;
  /** Enter moves money here: whatever might be a scan counts as one. */
  isPayment?: boolean;
  /** Answers how to get back to this moment, where erasing and typing the old text again would not. */
  remember?(): () => void;
  /** What the cashier is told when an ignored scan was taken back. */
  notice?: string;
}
