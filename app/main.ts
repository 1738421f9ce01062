// The browser takes longest to start, and waits for every import up here: the rest is loaded while it starts.
import { systemProtection } from './config/protection.ts';
import { createConfigStore } from './config/store.ts';
import { openShell, userDataFolder } from './shell/desktop.ts';
import { pageFile } from './shell/page-files.ts';
import { validateRendererOverride } from './updates/installed-pages.ts';
import { version } from './version.ts';

// An error that nobody waits for must not take the window from under a cashier's hands.
process.on('unhandledRejection', (error) => console.error('Необработанная ошибка:', error));

// Sales, PIN hashes and the browser's own files are nobody else's on this machine. Windows sees to it itself.
process.umask(0o077);

const userDataPath = userDataFolder();
const shell = await openShell(userDataPath);
// Another copy runs already; it has been told and shows its window.
if (!shell) process.exit(0);

const protection = await systemProtection(userDataPath);
const config = createConfigStore({ userDataPath, protection });
validateRendererOverride(userDataPath, version);
shell.beginWindow({
  firstPage: pageFile(userDataPath, config.isConfigured() ? 'loading' : 'setup'),
  developerTools: process.argv.includes('--dev'),
});

const { runHost } = await import('./run.ts');
await runHost(shell, config, protection);
