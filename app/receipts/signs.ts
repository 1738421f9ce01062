/**
 * The two forms of a paper. Printers' letter tables lack most of the driver's signs. They are passed in and
 * never replaced afterwards: a name of goods may hold them too.
 */
export interface Signs {
  isDirect: boolean;
  minus: string;
  feePlus: string;
  bullet: string;
  times: string;
  van: string;
  tick: string;
  currency: string;
}

/** An HTML page, printed through the printer's driver or the browser's dialog. */
export const driver: Signs = {
  isDirect: false,
  minus: '−',
  feePlus: '+',
  bullet: '•',
  times: '×',
  van: '🚚 ',
  tick: '✓ ',
  currency: '₸',
};

/** Blocks that go past the driver, as text or dot by dot. */
export const direct: Signs = {
  isDirect: true,
  minus: '-',
  feePlus: '',
  bullet: '*',
  times: 'x',
  van: '',
  tick: '',
  currency: 'T',
};
