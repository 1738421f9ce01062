/**
 * Where a picture is placed on the part of the paper that the print head can reach.
 * Lengths are in the printer's dots.
 */
export interface Placement {
  left: number;
  /** 1, unless the black part of the picture is wider than the print head. */
  scale: number;
}

/**
 * The picture is as wide as the paper, for example 80 mm, but the print head reaches only 72 mm. The picture
 * keeps its place if its black part fits there. Otherwise it is moved, and only if that is not enough, it is
 * made smaller. Cutting off its edge would cut off the last digit of every amount.
 */
export function placeOnTape(
  ink: { from: number; to: number },
  head: { offset: number; width: number },
): Placement {
  const scale = Math.min(1, head.width / Math.max(1, ink.to - ink.from));
  const left = Math.min(Math.max(-head.offset, -ink.from * scale), head.width - ink.to * scale);
  return { left: Math.round(left) || 0, scale };
}
