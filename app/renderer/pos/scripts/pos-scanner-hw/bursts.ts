/** Knows a scan that was typed straight into the search field by its speed alone. */
import { searchField } from '../../lib/fields.ts';
import { isCharacter, SCANNER_MS } from '../../lib/keys.ts';
import { gatheredText, keyRun } from '../pos-keys/index.ts';
import { noteScanQuality, posScannerHwNote } from './notes.ts';
import { BURST_GAP_MS } from './state.ts';
import { rememberSpeed } from './status.ts';

const SHORTEST_BURST = 3;
const FRESH_MS = 1500;

/** The page's run of keys also has those that a trap took, and those were counted there. */
let wasTypedHere = false;

/** In the capture phase, so that the field's own Enter finds the verdict ready. */
export function watchBursts(): void {
  const field = searchField();
  const hear = (event: KeyboardEvent) => {
    if (isCharacter(event)) wasTypedHere = true;
    else if (event.key === 'Enter' && wasTypedHere) closeBurst(field!.value + gatheredText());
  };
  field?.addEventListener('keydown', hear, { capture: true });
}

function closeBurst(text: string): void {
  wasTypedHere = false;
  const { text: typed, perKey, longestPause } = keyRun(BURST_GAP_MS);
  if (typed.length < SHORTEST_BURST) return;
  const scan = perKey <= SCANNER_MS;
  window.posLastInputBurst = { chars: typed.length, perChar: perKey, at: Date.now(), scan };
  if (!scan || !text) return;
  rememberSpeed(perKey);
  posScannerHwNote(text, 'keyboard-native');
  noteScanQuality(perKey, longestPause, document.hasFocus());
}

/** Whether a text of this length, give or take a character, was just typed faster than a hand can. */
export function posInputWasScanSpeed(length = 0): boolean {
  const burst = window.posLastInputBurst;
  if (!burst?.scan || Date.now() - burst.at > FRESH_MS) return false;
  return !length || Math.abs(burst.chars - length) <= 1;
}
