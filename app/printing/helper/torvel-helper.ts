/**
 * The print helper. The till starts this program for each of the commands below, and reads lines of JSON as
 * its answer. A printer's driver can hang or crash the process that calls it. So the helper is a program of
 * its own, which the till can kill.
 *
 *     list [ids] | send QUEUE | watch QUEUE JOB MS SINCE | purge QUEUE SECONDS
 */
import { buffer } from 'node:stream/consumers';
import { printsThroughWindows } from '../print-system.ts';
import { failureAnswer, runCommand } from './commands.ts';
import type { Spooler } from './spooler.ts';

const writeLine = (line: object) =>
  new Promise<void>((done) => process.stdout.write(`${JSON.stringify(line)}\n`, () => done()));

async function loadSpooler(): Promise<Spooler> {
  if (printsThroughWindows()) return (await import('../windows/spooler.ts')).createWindowsSpooler();
  return (await import('../cups/spooler.ts')).createCupsSpooler();
}

const result = await loadSpooler().then(
  (spooler) =>
    runCommand(spooler, process.argv.slice(2), { readInput: () => buffer(process.stdin), writeLine }),
  failureAnswer,
);
await writeLine(result);
process.exit(result.ok ? 0 : 1);
