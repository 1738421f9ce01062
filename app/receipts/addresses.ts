/** The outside addresses that papers name. Whoever ships the till sets them here. */

export const MAKER_SITE = 'torvel.example';

/** Check addresses on this domain are Webkassa's, although they don't say so. */
export const WEBKASSA_REGISTER_SITE = 'kkm-portal.example';

/** Draws a QR code that the till could not draw itself. */
export const QR_SERVICE = 'https://qr.torvel.example';
