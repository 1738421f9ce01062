import type { AppConfig } from '../../app/config/schema.ts';
import type { Answer } from '../http.ts';

/** A stand-in for a device. It speaks the real one's protocol, so the till doesn't know that it practises. */
export interface Device {
  /** Where it stands on the page: `hands` is what the cashier reaches, `display` and `tape` what the customer sees. */
  place: 'hands' | 'display' | 'tape';
  /** Its markup as it is now; the page asks again and again. Text from the till goes through `escapeHtml`. */
  view(): string;
  /** The file of its styles. */
  styles: URL;
  /** What its `<button data-act="NAME" value="…">` and `<select data-act="NAME">` do. */
  actions: Record<string, (value: string) => void>;
  /** Answers `/counter/DEVICE/NAME`. */
  file?(name: string): Answer | undefined;
  /** How a till finds it: by the environment that it is started in, and by the settings that it begins with. */
  env?: Record<string, string>;
  config?: Partial<AppConfig>;
  close(): Promise<void>;
}
