/** What the site's scripts share with its pages. The till's pages use the same names otherwise: hence a project of its own. */

/** What the server's base of all goods knows about a barcode. */
export interface Suggestion {
  name?: string;
  category?: string | null;
  unit?: string;
  global_category_id?: number | string | null;
}

interface PartialLoader {
  /** Fetches the address by GET and puts the HTML answer into the target. */
  load(address: string, target: Element): unknown;
}

declare global {
  interface Window {
    /** The list pages bring it. */
    partialLoader?: PartialLoader;

    globalSuggestionData: Suggestion | null;
    /** The supplier's barcode while a weight barcode stands in its place. */
    modalOriginalBarcode: string | null;
    modalAdditionalCodes: string[];
  }
}
