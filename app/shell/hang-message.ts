import { join } from 'node:path';
import { bridgeScript } from '../bridge/page-script.ts';
import { startBrowser } from './browser.ts';
import { takeLock } from './instance-lock.ts';
import { fileAddress } from './page-addresses.ts';
import { pageFile, pageFolders } from './page-files.ts';
import { connectWindow } from './window.ts';

/**
 * The window of a second start beside a copy that hangs; answers the function that closes it. It has a browser of
 * its own, for the till's still belongs to that copy.
 */
export async function showHangMessage(userDataPath: string, endHolder: () => void): Promise<() => void> {
  const profile = join(userDataPath, 'browser-notice');
  // Who gets no answer starts the till again and again: one of them waits, and that is enough.
  if (!(await takeLock(profile))) process.exit(0);

  const browser = startBrowser(profile, fileAddress(pageFile(userDataPath, 'not_answering')));
  let isNeeded = true;
  function closeMessage(): void {
    isNeeded = false;
    browser.process.kill();
  }
  function exitThisCopy(): void {
    if (!isNeeded) return;
    closeMessage();
    process.exit(0);
  }

  const window = await connectWindow(browser, {
    windowSize: null,
    pageFolders: pageFolders(userDataPath),
    bridgeScript: bridgeScript(['restart-app', 'exit-app']),
    isWorkingPageScript: 'false',
    async answer(name) {
      if (name === 'restart-app' && isNeeded) endHolder();
      else exitThisCopy();
    },
  });
  window.on('closed', exitThisCopy);
  return closeMessage;
}
