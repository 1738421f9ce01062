import { DEFAULT_BAUD, type ScannerConfig } from '../../../../devices/scanner/records.ts';
import type { Host } from '../../../lib/bridge.ts';
import { readText, writeText } from '../../lib/storage.ts';

export const WINDOW = 'scannerHwModal';
/** A longer pause between two characters begins another scan. */
export const BURST_GAP_MS = 400;
const FOCUS_KEEPER_KEY = 'torvel_scanner_focus_keeper';

export type Scanner = Required<Host['scanner']>;

/** The page's copy of the host's settings, as of the window's last opening. */
export const settings: ScannerConfig = {
  mode: 'trap',
  port: '',
  baud: DEFAULT_BAUD,
  bauds: [DEFAULT_BAUD],
  display_port: null,
};

/** Without it the window only checks scans. */
export function scanner(): Scanner | undefined {
  const group = window.DesktopBridge?.scanner;
  return group?.status ? (group as Scanner) : undefined;
}

export const focusKeeperEnabled = () => readText(FOCUS_KEEPER_KEY) !== 'off';
export const storeFocusKeeper = (on: boolean) => writeText(FOCUS_KEEPER_KEY, on ? 'on' : 'off');

export const oneDecimal = (number: number) => Math.round(number * 10) / 10;
