import { join } from 'node:path';
import { bridgeScript } from '../bridge/page-script.ts';
import { fileAddress } from './addresses.ts';
import { startBrowser } from './browser.ts';
import { takeLock } from './instance.ts';
import { pageFile, pageFolders } from './page-files.ts';
import { bindWindow } from './window.ts';

/**
 * The window of a second start beside a copy that hangs; answers the function that closes it. It has a browser of
 * its own, for the till's still belongs to that copy.
 */
export async function showHangNotice(userDataPath: string, endHolder: () => void): Promise<() => void> {
  const profile = join(userDataPath, 'browser-notice');
  // Who gets no answer starts the till again and again: one of them waits, and that is enough.
  if (!(await takeLock(profile))) process.exit(0);

  const browser = startBrowser(profile, fileAddress(pageFile(userDataPath, 'not_answering')));
  let isNeeded = true;
  function close(): void {
    isNeeded = false;
    browser.process.kill();
  }
  function giveUp(): void {
    if (!isNeeded) return;
    close();
    process.exit(0);
  }

  const window = await bindWindow(browser, {
    windowed: null,
    pageFolders: pageFolders(userDataPath),
    bridgeScript: bridgeScript(['restart-app', 'exit-app']),
    signOfLife: 'false',
    async answer(name) {
      if (name === 'restart-app' && isNeeded) endHolder();
      else giveUp();
    },
  });
  window.on('closed', giveUp);
  return close;
}
