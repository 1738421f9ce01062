/**
 * A cashier types a name, looks at the list, and then scans the goods after all: the scanner's keys go on where the
 * name ends. What was typed before must not spoil the code.
 */

const PAUSE_MS = 300;
/** A hand needs 80 and more. */
const SCAN_MAX_MS_PER_CHAR = 30;
const SCAN_MIN_LENGTH = 8;

/** The latest characters that came without a pause. */
let run = '';
let startedAt = 0;
let lastAt = 0;

/** Every key of the search field. */
export function noteKey(key: string): void {
  if (key.length !== 1) return;
  const now = performance.now();
  // A computer that stops for a moment cuts no code in two.
  if (!run || (now - lastAt >= PAUSE_MS && !isFast())) {
    run = '';
    startedAt = now;
  }
  run += key;
  lastAt = now;
}

function isFast(): boolean {
  return run.length > 1 && (lastAt - startedAt) / (run.length - 1) <= SCAN_MAX_MS_PER_CHAR;
}

/** The code that a scanner has just put behind other text, else the text as it is. */
export function withoutEarlierText(text: string): string {
  const code = run.trim();
  const isScan = code.length >= SCAN_MIN_LENGTH && isFast();
  run = '';
  return isScan && text.endsWith(code) ? code : text;
}
