import { type Browser, runBrowser } from '../browser.ts';
import type { DevTools } from '../devtools.ts';
import { type HiddenPage, openHiddenPage } from './hidden-page.ts';

/** An older browser doesn't refuse a hidden page: it opens a window over the till. */
const HIDES_PAGES_FROM = 138;

/** A browser without a screen. It ends with its pipe, and so with the till. */
export const startHeadless = (profile: string): Browser =>
  runBrowser(['--headless', '--disable-gpu', `--user-data-dir=${profile}`]);

/** Hidden pages come from the till's own browser; where that is too old, from a second one. */
export function hiddenPages(
  own: () => DevTools | undefined,
  startSecond: () => Browser,
  from = HIDES_PAGES_FROM,
) {
  let second: Browser | undefined;
  const forget = () => {
    second = undefined;
  };

  return async (): Promise<HiddenPage> => {
    const tools = own();
    if (!tools) throw new Error('Окно кассы не открыто');
    const { product } = await tools.send('Browser.getVersion');
    if (Number(/\/(\d+)/.exec(product)?.[1]) >= from) return openHiddenPage(tools);
    if (!second) {
      second = startSecond();
      second.process.on('exit', forget).on('error', forget);
    }
    return openHiddenPage(second.tools, false);
  };
}
