import type { AppConfig } from '../config/schema.ts';
import type { ServerAnswer } from '../host.ts';
import { CONNECT_RULE_NAMES } from '../records/shop-rules.ts';

const SETTINGS_KEYS = ['store_id', ...CONNECT_RULE_NAMES] as const;

/** The names of the settings that the answer contains. */
export function sentSettingNames(answer: ServerAnswer): string[] {
  return SETTINGS_KEYS.filter((key) => answer[key] !== undefined);
}

/** The settings that the answer changes, each with the exact value from the server. */
export function changedSettings(config: AppConfig, answer: ServerAnswer): Partial<AppConfig> {
  const changed = SETTINGS_KEYS.filter((key) => answer[key] !== undefined && answer[key] !== config[key]);
  return Object.fromEntries(changed.map((key) => [key, answer[key]]));
}
