import { spawn } from 'node:child_process';

/** A program that can't open the file ends before this time. If it still runs, it has opened the file. */
const REFUSAL_MS = 3000;

/**
 * Opens a file as a double click does. Returns the empty text, or the reason why the file was not opened.
 * `TORVEL_OPENER` names another command for this, as a JSON list.
 */
export async function openFile(path: string, env = process.env): Promise<string> {
  if (env.TORVEL_OPENER) return openWithProgram(JSON.parse(env.TORVEL_OPENER), path);
  if (process.platform === 'win32') return (await import('./open-file-windows.ts')).openWithWindows(path);
  return openWithProgram([process.platform === 'darwin' ? 'open' : 'xdg-open'], path);
}

function openWithProgram([program = '', ...switches]: string[], path: string): Promise<string> {
  return new Promise((resolve) => {
    const opener = spawn(program, [...switches, path], {
      detached: true,
      stdio: ['ignore', 'ignore', 'pipe'],
    });
    let errorOutput = '';
    opener.stderr.setEncoding('utf8').on('data', (text) => {
      errorOutput += text;
    });
    opener.on('error', (error) => resolve(error.message));
    opener.on('close', (code) => resolve(code === 0 ? '' : errorOutput.trim() || `${program}: код ${code}`));
    setTimeout(resolve, REFUSAL_MS, '').unref();
  });
}
