/**
 * The practice till runs this script instead of opening the installer. The script fails on purpose, so that
 * the till stays open and shows this text.
 */
import { basename } from 'node:path';

console.error(
  `Учебная касса: ${basename(process.argv[2] ?? '')} скачан и проверен. Настоящая сейчас открыла бы его и закрылась.`,
);
process.exitCode = 1;
