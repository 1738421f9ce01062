/**
 * Letters on a tape. Sums hold no-break spaces, which `\s` and `trim()` take for blanks: they would tear
 * "6 900,00" apart. So a blank here is a blank, a tab or a line break, and nothing else.
 */
export const trimBlanksAtEnd = (line: string): string => line.replace(/[ \t\r\n]+$/, '');
export const trimBlanks = (line: string): string => trimBlanksAtEnd(line).replace(/^[ \t\r\n]+/, '');

/** How many letters of the printer's large font (0) or small one (1) fill a line. */
export function charsPerLine(paperWidth: unknown, font: unknown): number {
  const isSmall = Number(font) === 1;
  if (Number(paperWidth) >= 80) return isSmall ? 64 : 48;
  return isSmall ? 42 : 32;
}

/** Word by word, one blank between them; lines after the first begin with two blanks. */
export function wrapWords(given: string | null | undefined, width: number): string[] {
  const whole = trimBlanks(given ?? '');
  if (whole.length <= width) return [whole];
  const lines: string[] = [];
  const maxLength = () => (lines.length > 0 ? width - 2 : width);
  const addLine = (line: string) => lines.push(lines.length > 0 ? `  ${line}` : line);
  let line = '';
  for (let word of whole.split(/[ \t\r\n]+/)) {
    if (line && line.length + 1 + word.length <= maxLength()) {
      line += ` ${word}`;
      continue;
    }
    if (line) addLine(line);
    while (word.length > maxLength()) {
      const piece = word.slice(0, maxLength());
      word = word.slice(piece.length);
      addLine(piece);
    }
    line = word;
  }
  addLine(line);
  return lines;
}

/** What takes one cell each: a printer's own font counts 16-bit units, a drawing whole characters. */
export type SplitIntoCells = (text: string) => string[];
const splitIntoUnits: SplitIntoCells = (text) => text.split('');
export const splitIntoCharacters: SplitIntoCells = (text) => [...text];

/** A text that fits stays as it is. Else it breaks at blanks, and `indent` blanks open each line after the first. */
export function wrapText(
  given: unknown,
  width: number,
  indent: unknown = 0,
  cells = splitIntoUnits,
): string[] {
  const whole = String(given ?? '');
  if (cells(whole).length <= width) return [whole];
  const prefix = ' '.repeat(Math.max(0, Math.min(Number(indent) || 0, width - 1)));
  const lines: string[] = [];
  const maxLength = () => (lines.length > 0 ? width - prefix.length : width);
  const addLine = (line: string) =>
    trimBlanks(line) && lines.push((lines.length > 0 ? prefix : '') + trimBlanks(line));
  let line = '';
  for (const run of whole.split(/([ \t\r\n]+)/)) {
    if (cells(line + run).length <= maxLength()) {
      line += run;
      continue;
    }
    addLine(line);
    const word = cells(trimBlanks(run));
    while (word.length > maxLength()) addLine(word.splice(0, maxLength()).join(''));
    line = word.join('');
  }
  addLine(line);
  return lines.length > 0 ? lines : [''];
}

/** Caption and amount at the two edges of a line; where no blank is left between them, the amount goes below. */
export function rowLines(
  left: string,
  right: string,
  width: number,
  indent?: unknown,
  cells = splitIntoUnits,
): string[] {
  const free = width - cells(right).length;
  const gap = free - cells(left).length;
  if (gap >= 1) return [left + ' '.repeat(gap) + right];
  return [...wrapText(left, width, indent, cells), ' '.repeat(Math.max(0, free)) + right];
}
