import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { systemProtection } from './protection.ts';
import { createConfigStore } from './store.ts';

/**
 * Checks that the configuration survives when the program is killed during a save. Starts processes that
 * save, and kills them at random moments until they have made `saves` saves. Throws if the next start finds
 * neither the last finished save nor the one that was running. For a long run: `node scripts/run.mjs node
 * app/config/kill-check.ts 1000`.
 */
export async function checkSavesSurviveKills(saves: number): Promise<string> {
  const folder = mkdtempSync(join(tmpdir(), 'till-kill-check-'));
  let saved = 0;
  let kills = 0;
  try {
    for (; saved < saves; kills += 1) {
      const finished = await saveUntilKilled(folder, saved);
      const store = createConfigStore({ userDataPath: folder, protection: await systemProtection(folder) });
      const config = store.load();
      saved = Number(config.cash_register_name);
      if (config.token !== 'token' || saved < finished || saved > finished + 1) {
        throw new Error(`Killed after save ${finished}, then found ${JSON.stringify(config)}`);
      }
    }
  } finally {
    rmSync(folder, { recursive: true });
  }
  return `${saved} saves survived ${kills} kills`;
}

/** Returns the number of the last finished save. */
async function saveUntilKilled(folder: string, last: number): Promise<number> {
  const saver = spawn(
    process.execPath,
    [join(import.meta.dirname, 'kill-check-saver.ts'), folder, String(last)],
    {
      stdio: ['ignore', 'pipe', 'inherit'],
    },
  );
  const closed = once(saver, 'close');
  let output = '';
  saver.stdout.setEncoding('utf8').on('data', (text) => {
    output += text;
  });
  await Promise.race([once(saver.stdout, 'data'), closed]);
  await setTimeout(Math.random() * 20);
  saver.kill('SIGKILL');
  await closed;
  if (!output) throw new Error('The saving process saved nothing');
  return Number(output.trimEnd().split('\n').at(-1));
}

if (import.meta.main) console.log(await checkSavesSurviveKills(Number(process.argv[2] ?? 1000)));
