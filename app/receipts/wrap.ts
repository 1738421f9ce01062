/**
 * Breaks text into lines for a paper. Amounts contain no-break spaces, as in "6 900,00". `\s`
 * and `trim()` treat these as spaces and would break the amount. So in this file a blank is only
 * a space, a tab or a line break.
 */
export const trimBlanksAtEnd = (line: string): string => line.replace(/[ \t\r\n]+$/, '');
export const trimBlanks = (line: string): string => trimBlanksAtEnd(line).replace(/^[ \t\r\n]+/, '');

/** How many letters of the printer's large font (0) or small font (1) fit in a line. */
export function charsPerLine(paperWidth: unknown, font: unknown): number {
  const isSmall = Number(font) === 1;
  if (Number(paperWidth) >= 80) return isSmall ? 64 : 48;
  return isSmall ? 42 : 32;
}

/** Wraps text word by word, with one space between words. Lines after the first begin with two spaces. */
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

/**
 * Splits a text into parts that take one column each. In the printer's own font these are 16-bit units,
 * because each of them is printed as one byte. In a picture they are whole characters.
 */
export type SplitIntoCells = (text: string) => string[];
const splitIntoUnits: SplitIntoCells = (text) => text.split('');
export const splitIntoCharacters: SplitIntoCells = (text) => [...text];

/**
 * Text that fits stays as it is. Longer text is broken at spaces, and each line after the
 * first begins with `indent` spaces.
 */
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

/**
 * Puts a caption and an amount at the two edges of a line. If no space is left between them,
 * the amount goes to the next line.
 */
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
