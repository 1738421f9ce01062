import { spawn } from 'node:child_process';
import type { Readable, Writable } from 'node:stream';
import { type Browser, findBrowser } from '../browser.ts';
import { connectDevTools, type DevTools } from '../devtools.ts';
import { type HiddenPage, openHiddenPage } from './hidden-page.ts';

/** An older browser doesn't refuse a hidden page: it opens a window over the till. */
const HIDES_PAGES_FROM = 138;

/** A browser without a screen. It ends with its pipe, and so with the till. */
export function startHeadless(profile: string): Browser {
  const switches = [
    '--headless',
    '--remote-debugging-pipe',
    '--disable-gpu',
    '--disable-background-networking',
    '--disable-component-update',
    `--user-data-dir=${profile}`,
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  ];
  const child = spawn(findBrowser(), switches, { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] });
  return { process: child, tools: connectDevTools(child.stdio[3] as Writable, child.stdio[4] as Readable) };
}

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
