/**
 * Recognises a scan that was typed directly into the search field. Only its speed shows that it is a scan.
 */
import { searchField } from '../../lib/fields.ts';
import { isCharacterKey, SCANNER_KEY_MS } from '../../lib/keys.ts';
import { bufferedSearchText, keyRun } from '../pos-keys/index.ts';
import { posScannerHwNote, recordScanQuality } from './count-scans.ts';
import { BURST_GAP_MS } from './state.ts';
import { rememberScanSpeed } from './status.ts';

const SHORTEST_BURST = 3;
const MAX_BURST_AGE_MS = 1500;

/**
 * True when the search field has got characters since the last Enter. Otherwise the keys in `keyRun` may be a
 * scan that `pos-keys` has collected elsewhere and already counted.
 */
let wasTypedHere = false;

/** Listens in the capture phase, so that the text's speed is known when the field itself handles Enter. */
export function watchBursts(): void {
  const field = searchField();
  const handleKey = (event: KeyboardEvent) => {
    if (isCharacterKey(event)) wasTypedHere = true;
    else if (event.key === 'Enter' && wasTypedHere) recordBurst(field!.value + bufferedSearchText());
  };
  field?.addEventListener('keydown', handleKey, { capture: true });
}

function recordBurst(text: string): void {
  wasTypedHere = false;
  const { text: typed, perKey, longestPause } = keyRun(BURST_GAP_MS);
  if (typed.length < SHORTEST_BURST) return;
  const isScan = perKey <= SCANNER_KEY_MS;
  window.posLastInputBurst = { chars: typed.length, perChar: perKey, at: Date.now(), scan: isScan };
  if (!isScan || !text) return;
  rememberScanSpeed(perKey);
  posScannerHwNote(text, 'keyboard-native');
  recordScanQuality(perKey, longestPause, document.hasFocus());
}

/**
 * Whether a text of this length, or one character more or less, was just typed faster than by hand. 0 stands
 * for any length.
 */
export function posInputWasScanSpeed(length = 0): boolean {
  const burst = window.posLastInputBurst;
  if (!burst?.scan || Date.now() - burst.at > MAX_BURST_AGE_MS) return false;
  return !length || Math.abs(burst.chars - length) <= 1;
}
