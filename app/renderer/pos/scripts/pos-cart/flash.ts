import { findById } from '../../lib/dom.ts';

/** By a timer, in a few steps: without a graphics card each frame of an animation would hold up the next line. */
const STRENGTHS = [0.35, 0.26, 0.18, 0.09];
const STEP_MS = 150;

let flashingRow: HTMLElement | undefined;
let fadeTimer: ReturnType<typeof setTimeout> | undefined;

/** A short flash tells the cashier which line has just counted a product. One row has it at a time. */
export function flashCartRow(index: number): void {
  // The row may be drawn once more before it is seen.
  requestAnimationFrame(() => {
    const row = findById('cartItems')?.children[index];
    if (!(row instanceof HTMLElement)) return;
    endFlash();
    flashingRow = row;
    row.classList.add('flash');
    fadeFlash(0);
  });
}

function fadeFlash(step: number): void {
  if (step === STRENGTHS.length) endFlash();
  else {
    flashingRow?.style.setProperty('--flash', String(STRENGTHS[step]));
    fadeTimer = setTimeout(fadeFlash, STEP_MS, step + 1);
  }
}

function endFlash(): void {
  clearTimeout(fadeTimer);
  flashingRow?.classList.remove('flash');
  flashingRow = undefined;
}
