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

/** What takes one cell each: a printer's own font counts 16-bit units, a drawing whole characters. */
export type Cells = (text: string) => string[];
const units: Cells = (text) => text.split('');
export const characters: Cells = (text) => [...text];

/** A text that fits stays as it is. Else it breaks at blanks, and `indent` blanks open each line after the first. */
export function wrapText(given: unknown, width: number, indent: unknown = 0, cells = units): string[] {
  const whole = String(given ?? '');
  if (cells(whole).length <= width) return [whole];
  const prefix = ' '.repeat(Math.max(0, Math.min(Number(indent) || 0, width - 1)));
  const lines: string[] = [];
  const room = () => (lines.length > 0 ? width - prefix.length : width);
  const close = (line: string) => trim(line) && lines.push((lines.length > 0 ? prefix : '') + trim(line));
  let line = '';
  for (const run of whole.split(/([ \t\r\n]+)/)) {
    if (cells(line + run).length <= room()) {
      line += run;
      continue;
    }
    close(line);
    const word = cells(trim(run));
    while (word.length > room()) close(word.splice(0, room()).join(''));
    line = word.join('');
  }
  close(line);
  return lines.length > 0 ? lines : [''];
}

/** Caption and amount at the two edges of a line; where no blank is left between them, the amount goes below. */
export function rowLines(
  left: string,
  right: string,
  width: number,
  indent?: unknown,
  cells = units,
): string[] {
  const free = width - cells(right).length;
  const gap = free - cells(left).length;
  if (gap >= 1) return [left + ' '.repeat(gap) + right];
  return [...wrapText(left, width, indent, cells), ' '.repeat(Math.max(0, free)) + right];
}
