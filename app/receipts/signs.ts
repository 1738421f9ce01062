/**
 * The signs for the two ways to print a paper. The letter tables of printers lack most signs that a driver
 * can print. So a paper is built with the right signs from the start. They can't be replaced afterwards,
 * because the name of a product may contain them too.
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

/** For an HTML page that is printed through the printer's driver or the browser's dialog. */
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

/** For direct printing without the driver, as text or as a picture. */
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
