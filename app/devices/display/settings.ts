/*
 * Reads the display's settings: only `true` switches it on, and an empty port becomes COM2.
 */
import type { AppConfig } from '../../config/schema.ts';
import { DEFAULT_DISPLAY_PORT, type DisplayConfig } from './records.ts';

export function displayConfig(config: AppConfig): DisplayConfig {
  return {
    enabled: config.customer_display_enabled === true,
    port: String(config.customer_display_port || DEFAULT_DISPLAY_PORT),
  };
}
