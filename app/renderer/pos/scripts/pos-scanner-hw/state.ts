import { DEFAULT_BAUD, type ScannerConfig } from '../../../../devices/scanner/records.ts';
import type { Host } from '../../../lib/bridge.ts';
import { readStoredText, writeStoredText } from '../../lib/storage.ts';

export const SCANNER_WINDOW = 'scannerHwModal';
/** Milliseconds. After a longer pause, the next character belongs to another scan. */
export const BURST_GAP_MS = 400;
const FOCUS_KEEPER_KEY = 'torvel_scanner_focus_keeper';

export type ScannerBridge = Required<Host['scanner']>;

/** The page's copy of the host's settings. It is read again when the scanner window opens. */
export const scannerSettings: ScannerConfig = {
  mode: 'trap',
  port: '',
  baud: DEFAULT_BAUD,
  bauds: [DEFAULT_BAUD],
  display_port: null,
};

/** The requests to the host that concern the scanner. Without them, the scanner window only checks scans. */
export function scannerBridge(): ScannerBridge | undefined {
  const group = window.DesktopBridge?.scanner;
  return group?.status ? (group as ScannerBridge) : undefined;
}

export const isFocusKeeperOn = () => readStoredText(FOCUS_KEEPER_KEY) !== 'off';
export const storeFocusKeeper = (on: boolean) => writeStoredText(FOCUS_KEEPER_KEY, on ? 'on' : 'off');

export const roundToOneDecimal = (number: number) => Math.round(number * 10) / 10;
