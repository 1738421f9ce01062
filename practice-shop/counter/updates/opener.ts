/** Stands where the system would open the installer. It refuses, so the till stays open and shows these words. */
import { basename } from 'node:path';

console.error(
  `Учебная касса: ${basename(process.argv[2] ?? '')} скачан и проверен. Настоящая сейчас открыла бы его и закрылась.`,
);
process.exitCode = 1;
