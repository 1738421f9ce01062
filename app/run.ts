import type { Handlers, RequestName } from './bridge/contract.ts';
import type { Protection } from './config/protection.ts';
import { type ConfigStore, type Host, startingState } from './host.ts';
import { startUp, watchQuit } from './lifecycle.ts';
import { addModules } from './modules.ts';
import { withConcealedSession } from './session/saved-session.ts';
import { createFocusKeeper } from './shell/focus.ts';
import { createMainWindow } from './shell/main-window.ts';
import type { Shell } from './shell/shell.ts';
import { createDatabase } from './store/proxy.ts';
import { version } from './version.ts';

/** Puts the host together around a shell whose browser is starting, and sets it to work. */
export async function runHost(shell: Shell, config: ConfigStore, protection: Protection): Promise<void> {
  const { userDataPath } = shell;
  const handlers: Handlers = {};
  const host = {
    version,
    switches: process.argv.slice(2),
    state: startingState(),
    shell,
    config,
    handle(part: Handlers) {
      for (const name of Object.keys(part) as RequestName[]) {
        if (handlers[name]) throw new Error(`Two modules answer the bridge request "${name}"`);
      }
      Object.assign(handlers, part);
    },
  } as Partial<Host> as Host;

  host.database = withConcealedSession(createDatabase({ userDataPath, config }), protection);
  addModules(host);
  host.focus = createFocusKeeper(host);
  host.window = createMainWindow(host, handlers);

  watchQuit(host);
  host.link.start();
  host.sync.start();
  await startUp(host);
}
