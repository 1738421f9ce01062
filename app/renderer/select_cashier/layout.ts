/** Sizes in pixels on a small screen. A large screen enlarges them like everything else on the page. */
const GAP = 16;
const MIN_W = 220;
const COMPACT_MIN_W = 250;
const FULL_MIN_H = 160;
const FULL_MAX_H = 210;
const COMPACT_MIN_H = 72;
const COMPACT_MAX_H = 96;

export interface Layout {
  cols: number;
  /** Cards on a page. */
  per: number;
  /** Height of a card. */
  ch: number;
  /** The cards are drawn as low rows, because the area is too low for full cards. */
  compact: boolean;
  scroll: boolean;
}

/** Lays out `count` cards in the area `place`: on one page if they fit, in rows as equal as possible. */
export function layout(count: number, place: { width: number; height: number }): Layout {
  const compact = place.height < FULL_MIN_H;
  const [minWidth, minHeight, maxHeight] = compact
    ? [COMPACT_MIN_W, COMPACT_MIN_H, COMPACT_MAX_H]
    : [MIN_W, FULL_MIN_H, FULL_MAX_H];
  const maxCols = countFitting(place.width, minWidth);
  const rows = Math.min(countFitting(place.height, minHeight), Math.ceil(count / maxCols) || 1);
  const cols = Math.min(maxCols, Math.ceil(count / rows) || 1);
  const height = Math.floor((place.height - GAP * (rows - 1)) / rows);
  return {
    cols,
    per: cols * rows,
    ch: Math.min(maxHeight, Math.max(minHeight, height)),
    compact,
    scroll: place.height < COMPACT_MIN_H,
  };
}

function countFitting(space: number, size: number): number {
  return Math.max(1, Math.floor((space + GAP) / (size + GAP)));
}
