/**
 * Letters on a tape. Sums hold no-break spaces, which `\s` and `trim()` take for blanks: they would tear
 * "6 900,00" apart. So a blank here is a blank, a tab or a line break, and nothing else.
 */
export const trimEnd = (line: string): string => line.replace(/[ \t\r\n]+$/, '');
export const trim = (line: string): string => trimEnd(line).replace(/^[ \t\r\n]+/, '');

/** How many letters of the printer's large font (0) or small one (1) fill a line. */
export function charsPerLine(paperWidth: unknown, font: unknown): number {
  const isSmall = Number(font) === 1;
  if (Number(paperWidth) >= 80) return isSmall ? 64 : 48;
  return isSmall ? 42 : 32;
}

/** Word by word, one blank between them; lines after the first begin with two blanks. */
export function wrapPlain(given: string | null | undefined, width: number): string[] {
  const whole = trim(given ?? '');
  if (whole.length <= width) return [whole];
  const lines: string[] = [];
  const room = () => (lines.length > 0 ? width - 2 : width);
  const close = (line: string) => lines.push(lines.length > 0 ? `  ${line}` : line);
  let line = '';
  for (let word of whole.split(/[ \t\r\n]+/)) {
    if (line && line.length + 1 + word.length <= room()) {
      line += ` ${word}`;
      continue;
    }
    if (line) close(line);
    while (word.length > room()) {
      const piece = word.slice(0, room());
      word = word.slice(piece.length);
      close(piece);
    }
    line = word;
  }
  close(line);
  return lines;
}
