import type { Handlers, RequestName } from './bridge/contract.ts';
import { systemProtection } from './config/protection.ts';
import { createConfigStore } from './config/store.ts';
import { type Host, startingState } from './host.ts';
import { startUp, watchQuit } from './lifecycle.ts';
import { addModules } from './modules.ts';
import { withConcealedSession } from './session/saved-session.ts';
import { openShell, userDataFolder } from './shell/desktop.ts';
import { createFocusKeeper } from './shell/focus.ts';
import { createMainWindow } from './shell/main-window.ts';
import { createDatabase } from './store/proxy.ts';
import { version } from './version.ts';

// An error that nobody waits for must not take the window from under a cashier's hands.
process.on('unhandledRejection', (error) => console.error('Необработанная ошибка:', error));

// Sales, PIN hashes and the browser's own files are nobody else's on this machine. Windows sees to it itself.
process.umask(0o077);

const userDataPath = userDataFolder();
const shell = await openShell(userDataPath);
// Another copy runs already; it has been told and shows its window.
if (!shell) process.exit(0);

const handlers: Handlers = {};
const host = {
  version,
  switches: process.argv.slice(2),
  state: startingState(),
  shell,
  handle(part: Handlers) {
    for (const name of Object.keys(part) as RequestName[]) {
      if (handlers[name]) throw new Error(`Two modules answer the bridge request "${name}"`);
    }
    Object.assign(handlers, part);
  },
} as Partial<Host> as Host;

const protection = await systemProtection(userDataPath);
host.config = createConfigStore({ userDataPath, protection });
host.database = withConcealedSession(createDatabase({ userDataPath, config: host.config }), protection);
addModules(host);
host.focus = createFocusKeeper(host);
host.window = createMainWindow(host, handlers);

watchQuit(host);
host.link.start();
host.sync.start();
await startUp(host);
