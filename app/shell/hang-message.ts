import { join } from 'node:path';
import { bridgeScript } from '../bridge/page-script.ts';
import { startBrowser } from './browser.ts';
import { takeLock } from './instance-lock.ts';
import { fileAddress } from './page-addresses.ts';
import { pageFile, pageFolders } from './page-files.ts';
import { connectWindow } from './window.ts';

/**
 * Tells the cashier that another copy of the till is running, but hangs. The message has a browser of its
 * own, because the till's browser still belongs to that copy. Returns a function that closes the message.
 */
export async function showHangMessage(
  userDataPath: string,
  killHangingCopy: () => void,
): Promise<() => void> {
  const profile = join(userDataPath, 'browser-notice');
  // A cashier may start the till again and again while it hangs. One of these copies
  // shows the message, all others end.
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
      if (name === 'restart-app' && isNeeded) killHangingCopy();
      else exitThisCopy();
    },
  });
  window.on('closed', exitThisCopy);
  return closeMessage;
}
