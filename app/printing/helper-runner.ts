import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { errorText } from '../records/result.ts';

export interface HelperProgram {
  exePath?: string;
  /** The program that runs `exePath`, such as Node.js. It gets `exePath` as its first argument. */
  runner?: string;
  /** Allows the helper on other systems than Windows. */
  anyPlatform?: boolean;
}

// biome-ignore lint/suspicious/noExplicitAny: the JSON of another program has no known type
export type HelperAnswer = Record<string, any>;

export interface HelperRun {
  json: HelperAnswer | null;
  /** The program has begun to send bytes to the print queue. */
  wrote: boolean;
  timedOut: boolean;
  startError: string | null;
  /** Null when the process was killed or never started. */
  code: number | null;
}

function parseOutput(output: string): Pick<HelperRun, 'json' | 'wrote'> {
  const lines = output.split('\n').flatMap((line): HelperAnswer[] => {
    try {
      const record = JSON.parse(line.trim());
      return typeof record === 'object' && record ? [record] : [];
    } catch {
      return [];
    }
  });
  return {
    json: lines.findLast((line) => !line.stage) ?? null,
    wrote: lines.some((line) => line.stage === 'write'),
  };
}

/**
 * Starts the print helper, one process for each command. It uses no shell, because a queue's
 * name may contain any characters.
 */
export function createHelperRunner() {
  let program: HelperProgram = {};
  let exists: boolean | undefined;
  const running = new Set<ChildProcess>();

  function available(): boolean {
    if ((process.platform !== 'win32' && !program.anyPlatform) || !program.exePath) return false;
    exists ??= existsSync(program.exePath);
    return exists;
  }

  function run(
    args: string[],
    { input, timeoutMs = 15_000 }: { input?: Uint8Array; timeoutMs?: number } = {},
  ) {
    return new Promise<HelperRun>((resolve) => {
      const { exePath = '', runner } = program;
      let child: ChildProcess | undefined;
      let timer: NodeJS.Timeout | undefined;
      let output = '';

      function finishRun(end: Partial<HelperRun>): void {
        clearTimeout(timer);
        if (child) running.delete(child);
        resolve({ ...parseOutput(output), timedOut: false, startError: null, code: null, ...end });
      }
      const finishNotStarted = (error: unknown) =>
        finishRun({ startError: `Помощник печати не запустился: ${errorText(error)}` });

      if (!available()) {
        const startError = exePath ? `Помощник печати не найден: ${exePath}` : 'Помощник печати не подключён';
        return finishRun({ startError });
      }
      try {
        child = spawn(runner ?? exePath, runner ? [exePath, ...args] : args, { windowsHide: true });
      } catch (error) {
        return finishNotStarted(error);
      }
      running.add(child);
      timer = setTimeout(() => {
        child.kill('SIGKILL');
        finishRun({ timedOut: true });
      }, timeoutMs);
      child.on('error', finishNotStarted);
      // Wait for `close`, because at `exit` the last line may not have been read yet.
      child.on('close', (code) => finishRun({ code }));
      child.stdout?.setEncoding('utf8').on('data', (text: string) => {
        output += text;
      });
      child.stderr?.resume();
      // Ignore this error: the process may have ended before it read its input.
      // Then `close` brings the result.
      child.stdin?.on('error', () => {}).end(input);
    });
  }

  return {
    available,
    run,
    init(newProgram: HelperProgram): void {
      program = newProgram;
      exists = undefined;
    },
    close(): void {
      for (const child of running) child.kill('SIGKILL');
      running.clear();
    },
    status: () => ({ helper: program.exePath ?? null, helperAvailable: available(), running: running.size }),
  };
}
