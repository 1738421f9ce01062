/**
 * The print helper: one run for each operation on the print queues, answered in lines of JSON. It is a program
 * of its own because a driver can hang or crash whoever calls it, and only a process can be killed then.
 *
 *     list [ids] | send QUEUE | watch QUEUE JOB MS SINCE | purge QUEUE SECONDS
 */
import { buffer } from 'node:stream/consumers';
import { printsThroughWindows } from '../system.ts';
import { answer, failure } from './commands.ts';
import type { Spooler } from './spooler.ts';

const say = (line: object) =>
  new Promise<void>((done) => process.stdout.write(`${JSON.stringify(line)}\n`, () => done()));

async function systemSpooler(): Promise<Spooler> {
  if (printsThroughWindows()) return (await import('../windows/spooler.ts')).windowsSpooler();
  return (await import('../cups/spooler.ts')).cupsSpooler();
}

const result = await systemSpooler().then(
  (spooler) => answer(spooler, process.argv.slice(2), { read: () => buffer(process.stdin), say }),
  failure,
);
await say(result);
process.exit(result.ok ? 0 : 1);
