/** Where a picture goes on the part of the tape that the head can reach, all in the printer's dots. */
export interface Placement {
  left: number;
  /** 1, unless the ink is wider than the head. */
  scale: number;
}

/**
 * The picture is as wide as the tape, the head is narrower: 72 mm of 80. It stays where it lies on the tape if
 * it can, else it moves, and last it shrinks. Cutting its edge off would cut the last digit of every amount.
 */
export function placeOnTape(
  ink: { from: number; to: number },
  head: { offset: number; width: number },
): Placement {
  const scale = Math.min(1, head.width / Math.max(1, ink.to - ink.from));
  const left = Math.min(Math.max(-head.offset, -ink.from * scale), head.width - ink.to * scale);
  return { left: Math.round(left) || 0, scale };
}
