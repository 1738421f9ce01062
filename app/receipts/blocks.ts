/**
 * The parts of a paper. Their fields must stay as they are: pages of other versions send the same blocks to
 * the host. The host skips blocks and fields that it does not know.
 */
export type Block =
  | TextBlock
  | { t: 'row'; l: string; r: string; bold?: boolean; indent?: number }
  | { t: 'sep'; ch?: string }
  /** Lines that are laid out already. They are neither wrapped nor cut. */
  | { t: 'lines'; v: string[]; bold?: boolean }
  | { t: 'qr'; v: string; size?: number }
  | { t: 'barcode'; v: string; type?: number }
  | { t: 'blank'; n?: number };

export interface TextBlock {
  t: 'text';
  v: string;
  bold?: boolean;
  /** How many times as wide and as high as usual. */
  w?: number;
  h?: number;
  align?: 'left' | 'center' | 'right';
  /** The number of spaces before each line after the first, if the text is wrapped. */
  indent?: number;
}

export type BlockDoc = Block[];

/** The meaning of a line on its paper. It decides how the line looks. */
export type LineRole =
  | 'shop'
  | 'title'
  | 'subtitle'
  | 'number'
  | 'date'
  | 'original'
  | 'customer'
  | 'field'
  | 'address'
  | 'section'
  | 'goods'
  | 'code'
  | 'component'
  | 'price'
  | 'discount'
  | 'fee'
  | 'delivery'
  | 'total'
  | 'sum'
  | 'expected'
  | 'counted'
  | 'difference'
  | 'loyalty'
  | 'vat'
  | 'reason'
  | 'receipt'
  | 'hint'
  | 'fiscal'
  | 'autonomous'
  | 'site'
  | 'fiscal-title'
  | 'footer'
  | 'maker';

export type PaperLine = Block & { as?: LineRole };

type LineStyle = Omit<TextBlock, 't' | 'v'> & { as?: LineRole };

export const textLine = (v: string, look: LineStyle = {}): PaperLine => ({ t: 'text', v, ...look });
export const centredLine = (v: string, look: LineStyle = {}): PaperLine =>
  textLine(v, { align: 'center', ...look });
export const row = (l: string, r: string, look: Pick<LineStyle, 'bold' | 'as'> = {}): PaperLine => ({
  t: 'row',
  l,
  r,
  ...look,
});
export const separator = (): PaperLine => ({ t: 'sep' });
export const heavySeparator = (): PaperLine => ({ t: 'sep', ch: '=' });

/** Bold, twice as wide and twice as high. */
export const doubleSize = { bold: true, w: 2, h: 2 } as const;

/** For example: `...linesIf(change > 0, row('Сдача:', formatMoney(change)))` */
export const linesIf = (condition: unknown, ...lines: PaperLine[]): PaperLine[] => (condition ? lines : []);

/** Removes the roles, which are not needed for text in the printer's own font. */
export const withoutRoles = (lines: PaperLine[]): BlockDoc => lines.map(({ as: _role, ...block }) => block);
