/*
 * Translates between the stored settings and the scanner's own: one function reads them with
 * defaults filled in, the other merges a page's choice into a new object.
 */
import type { AppConfig } from '../../config/schema.ts';
import { displayConfig } from '../display/settings.ts';
import { DEFAULT_BAUD, KNOWN_BAUDS, type ScannerChoice, type ScannerConfig } from './records.ts';

/**
 * Text after the digits is ignored, so "9600 baud" gives 9600. Zero counts as missing, just like
 * "fast".
 */
export function parseWholeNumber(value: unknown, otherwise: number): number {
  return Number.parseInt(String(value), 10) || otherwise;
}

export function scannerConfig(config: AppConfig): ScannerConfig {
  const display = displayConfig(config);
  return {
    mode: config.scanner_mode === 'serial' ? 'serial' : 'trap',
    port: String(config.scanner_port ?? ''),
    baud: parseWholeNumber(config.scanner_baud, DEFAULT_BAUD),
    display_port: display.enabled ? display.port : null,
    bauds: KNOWN_BAUDS,
  };
}

/** A missing or invalid value changes nothing. Only an invalid speed becomes the default speed. */
export function withScannerChoice(
  config: AppConfig,
  { mode, port, baud }: Partial<ScannerChoice>,
): AppConfig {
  // A failed condition spreads `false`, which adds no field. `config` stays unchanged, so the
  // caller can compare old and new.
  return {
    ...config,
    ...((mode === 'trap' || mode === 'serial') && { scanner_mode: mode }),
    ...(typeof port === 'string' && { scanner_port: port.trim() }),
    ...(Boolean(baud) && { scanner_baud: parseWholeNumber(baud, DEFAULT_BAUD) }),
  };
}
