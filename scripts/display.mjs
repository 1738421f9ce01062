import { spawn, spawnSync } from 'node:child_process';

export function hasVirtualDisplays() {
  const found = spawnSync('sh', ['-c', 'command -v Xvfb && command -v openbox'], { stdio: 'ignore' });
  return process.platform === 'linux' && found.status === 0;
}

/** Starts a virtual display, which ends with this process at the latest. */
export async function startDisplay() {
  const args = ['-displayfd', '3', '-screen', '0', '1280x1024x24', '-nolisten', 'tcp'];
  const server = spawn('Xvfb', args, { stdio: ['ignore', 'ignore', 'ignore', 'pipe'] });
  const stop = () => void server.kill();
  process.on('exit', stop);
  const number = await new Promise((found, fail) => {
    server.stdio[3].once('data', (data) => found(String(data).trim()));
    server.once('error', fail).once('exit', () => fail(new Error('The virtual display did not start')));
  });
  const name = `:${number}`;
  // Without a window manager, no window can be minimised or fill the screen. The window manager ends together
  // with its display.
  spawn('openbox', { env: { ...process.env, DISPLAY: name }, stdio: 'ignore' });
  return { name, stop };
}
