// The browser takes the longest time to start, and it can start only after the imports of this file. So this
// file imports only what the browser needs. The rest is loaded while the browser starts.
import { systemProtection } from './config/protection.ts';
import { createConfigStore } from './config/store.ts';
import { openShell, userDataFolder } from './shell/desktop.ts';
import { pageFile } from './shell/page-files.ts';
import { validateRendererOverride } from './updates/installed-pages.ts';
import { version } from './version.ts';

// Without this handler, an unhandled error in a promise would end the program while the cashier is working.
process.on('unhandledRejection', (error) => console.error('Необработанная ошибка:', error));

// Only the user who runs the till may read its new files, because they contain sales and PIN hashes. Windows
// protects them by itself.
process.umask(0o077);

const userDataPath = userDataFolder();
const shell = await openShell(userDataPath);
// Another copy of the till is already running. It knows of this start and shows its main window.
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
