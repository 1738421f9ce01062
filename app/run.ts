/*
 * Wires the host in two steps: `buildHost` makes the host and the request handlers, then the parts
 * that come after it are set on the same host object. The link and the sync start only once those
 * parts are in place.
 */
import { buildHost } from './build-host.ts';
import type { Protection } from './config/protection.ts';
import type { ConfigStore } from './host.ts';
import { registerQuitHandlers, startUp } from './lifecycle.ts';
import { createPrinting } from './printing/printing.ts';
import { createFocusKeeper } from './shell/focus.ts';
import { createMainWindow } from './shell/main-window.ts';
import type { Shell } from './shell/shell.ts';
import { addUpdateRequests } from './updates/updates.ts';
import { version } from './version.ts';

/** Creates all modules of the host and starts them. The browser is already starting. */
export async function runHost(shell: Shell, config: ConfigStore, protection: Protection): Promise<void> {
  const { host, handlers } = buildHost({ version, userDataPath: shell.userDataPath, config, protection });
  host.shell = shell;
  host.focus = createFocusKeeper(host);
  host.window = createMainWindow(host, handlers);
  host.printing = createPrinting(host);
  addUpdateRequests(host);

  // The quit handlers are registered before anything starts. Only `startUp` is awaited here, so
  // its failure rejects `runHost`.
  registerQuitHandlers(host);
  host.link.start();
  host.sync.start();
  await startUp(host);
}
