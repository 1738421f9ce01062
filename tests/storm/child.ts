import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';

/** A call from the parent process. Its `Reply` has the same `id`. */
export interface Call {
  id: number;
  name: string;
  args: unknown[];
}
export interface Reply {
  id: number;
  answer?: unknown;
  error?: string;
}

/** Runs a program of this folder in its own process. It can be killed at any moment and started again. */
export function createChild(
  file: string,
  args: string[] = [],
  log: 'ignore' | 'inherit' = process.env.STORM_LOG ? 'inherit' : 'ignore',
) {
  let child: ChildProcess | null = null;
  let lastId = 0;
  const pendingCalls = new Map<number, PromiseWithResolvers<unknown>>();

  async function start(): Promise<void> {
    child = fork(join(import.meta.dirname, file), args, { stdio: [log, log, log, 'ipc'] });
    child.on('exit', () => {
      for (const call of pendingCalls.values()) call.reject(new Error(`${file} died`));
      pendingCalls.clear();
    });
    child.on('message', ({ id, answer, error }: Reply) => {
      const call = pendingCalls.get(id);
      pendingCalls.delete(id);
      if (error === undefined) call?.resolve(answer);
      else call?.reject(new Error(error));
    });
    // The program answers this first call when it has started.
    await ask('ready');
  }

  /** Fails if the program dies before it answers. Then nobody knows what it has done. */
  function ask<Answer>(name: string, ...callArgs: unknown[]): Promise<Answer> {
    const call = Promise.withResolvers<unknown>();
    const id = ++lastId;
    pendingCalls.set(id, call);
    const message: Call = { id, name, args: callArgs };
    child!.send(message, (error) => error && call.reject(error));
    return call.promise as Promise<Answer>;
  }

  /** Ends the program without a warning, so that it has no time to clean up. */
  async function kill(): Promise<void> {
    if (!child || child.exitCode !== null || child.signalCode !== null) return;
    const end = once(child, 'exit');
    child.kill('SIGKILL');
    await end;
  }

  return { start, ask, kill };
}

export type Child = ReturnType<typeof createChild>;

/** For the child process: answers each call with the function of that name. */
export function answerParent(calls: (name: string) => (...args: never[]) => unknown): void {
  process.on('message', async ({ id, name, args }: Call) => {
    const reply: Reply = { id };
    try {
      reply.answer = await calls(name)(...(args as never[]));
    } catch (error) {
      reply.error = String(error);
    }
    process.send!(reply);
  });
  process.on('disconnect', () => process.exit());
}
