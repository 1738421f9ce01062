import { type Browser, runBrowser } from '../browser.ts';
import type { DevTools } from '../devtools.ts';
import { type HiddenPage, openHiddenPage } from './hidden-page.ts';

/**
 * The first browser version with hidden pages. An older browser does not refuse them, but
 * opens a new window above the till.
 */
const FIRST_HIDDEN_PAGE_VERSION = 138;

/** Starts a browser without a window. It ends when its pipe closes, so it never outlives the till. */
export const startHeadlessBrowser = (profile: string): Browser =>
  runBrowser(['--headless', '--disable-gpu', `--user-data-dir=${profile}`]);

/** Opens hidden pages in the till's own browser, or in a second browser if the first one is too old. */
export function createHiddenPageOpener(
  getTillTools: () => DevTools | undefined,
  startSecondBrowser: () => Browser,
  firstHiddenPageVersion = FIRST_HIDDEN_PAGE_VERSION,
) {
  let secondBrowser: Browser | undefined;
  const forgetSecondBrowser = () => {
    secondBrowser = undefined;
  };

  return async (): Promise<HiddenPage> => {
    const tools = getTillTools();
    if (!tools) throw new Error('Окно кассы не открыто');
    const { product } = await tools.send('Browser.getVersion');
    if (Number(/\/(\d+)/.exec(product)?.[1]) >= firstHiddenPageVersion) return openHiddenPage(tools);
    if (!secondBrowser) {
      secondBrowser = startSecondBrowser();
      secondBrowser.process.on('exit', forgetSecondBrowser).on('error', forgetSecondBrowser);
    }
    return openHiddenPage(secondBrowser.tools, false);
  };
}
