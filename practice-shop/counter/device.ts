import type { AppConfig } from '../../app/config/schema.ts';
import type { Answer } from '../http.ts';

/** A practice device. The till notices no difference, because it speaks the protocol of a real device. */
export interface Device {
  /**
   * The device's place on the page: `display` is for the customer display, `tape` for the printer, and
   * `hands` for all other devices.
   */
  place: 'hands' | 'display' | 'tape';
  /**
   * The HTML of the device's current state. The page requests it several times a second. Put text from the
   * till through `escapeHtml`.
   */
  view(): string;
  /** The device's CSS file. */
  styles: URL;
  /** What the device's `<button data-act="NAME" value="…">` and `<select data-act="NAME">` do, by NAME. */
  actions: Record<string, (value: string) => void>;
  /** Returns the file for `/counter/DEVICE/NAME`, for example the picture of a receipt. */
  file?(name: string): Answer | undefined;
  /** The environment variables and the settings with which a till must start to find this device. */
  env?: Record<string, string>;
  config?: Partial<AppConfig>;
  close(): Promise<void>;
}
