import { findById } from '../../lib/dom.ts';

/**
 * The strength of the flash in each step. A timer changes it in a few steps: without a graphics card, every
 * frame of an animation would delay the next line.
 */
const STRENGTHS = [0.35, 0.26, 0.18, 0.09];
const STEP_MS = 150;

let flashingRow: HTMLElement | undefined;
let fadeTimer: ReturnType<typeof setTimeout> | undefined;

/** A short flash shows the cashier which line has just got a product. Only one row flashes at a time. */
export function flashCartRow(index: number): void {
  // Wait for the next frame, because the row may be drawn once more before it is visible.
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
