import { type Browser, runBrowser } from '../browser.ts';
import type { DevTools } from '../devtools.ts';
import { type HiddenPage, openHiddenPage } from './hidden-page.ts';

/** An older browser doesn't refuse a hidden page: it opens a window over the till. */
const HIDES_PAGES_FROM = 138;

/** A browser without a screen. It ends with its pipe, and so with the till. */
export const startHeadlessBrowser = (profile: string): Browser =>
  runBrowser(['--headless', '--disable-gpu', `--user-data-dir=${profile}`]);

/** Hidden pages come from the till's own browser; where that is too old, from a second one. */
export function createHiddenPageOpener(
  getTillTools: () => DevTools | undefined,
  startSecondBrowser: () => Browser,
  hidesPagesFrom = HIDES_PAGES_FROM,
) {
  let secondBrowser: Browser | undefined;
  const forgetSecondBrowser = () => {
    secondBrowser = undefined;
  };

  return async (): Promise<HiddenPage> => {
    const tools = getTillTools();
    if (!tools) throw new Error('Окно кассы не открыто');
    const { product } = await tools.send('Browser.getVersion');
    if (Number(/\/(\d+)/.exec(product)?.[1]) >= hidesPagesFrom) return openHiddenPage(tools);
    if (!secondBrowser) {
      secondBrowser = startSecondBrowser();
      secondBrowser.process.on('exit', forgetSecondBrowser).on('error', forgetSecondBrowser);
    }
    return openHiddenPage(secondBrowser.tools, false);
  };
}
