/**
 * Web addresses that are on the papers or that the papers need. The company that
 * distributes the till sets them here.
 */

export const MAKER_SITE = 'torvel.example';

/**
 * Every fiscal receipt names a web site where the customer can check it. Addresses on this domain belong to
 * Webkassa, although its name is not in them.
 */
export const WEBKASSA_REGISTER_SITE = 'kkm-portal.example';

/** A web service that draws a QR code if the till could not draw it itself. */
export const QR_SERVICE = 'https://qr.torvel.example';
