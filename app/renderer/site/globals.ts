/**
 * Types and globals that the site's scripts share with its pages. The till's pages use the same names with
 * other meanings, so the site is a TypeScript project of its own.
 */

/** What the server's global product database knows about a barcode. */
export interface Suggestion {
  name?: string;
  category?: string | null;
  unit?: string;
  global_category_id?: number | string | null;
}

interface PartialLoader {
  /** Gets HTML from the address and puts it into the target. */
  load(address: string, target: Element): unknown;
}

declare global {
  interface Window {
    /** Defined by the site's pages with lists. */
    partialLoader?: PartialLoader;

    globalSuggestionData: Suggestion | null;
    /** The supplier's barcode, while the shop's own weight barcode replaces it in the form. */
    modalOriginalBarcode: string | null;
    modalAdditionalCodes: string[];
  }
}
