import { existsSync } from 'node:fs';

export type CupsAddress = { socketPath: string } | { host: string; port: number };

const SOCKET_PATHS = ['/run/cups/cups.sock', '/var/run/cupsd'];

/** Where this machine's CUPS listens, or null when it has none. Both settings hold "host:port" or a socket's path. */
export function cupsAddress(env = process.env): CupsAddress | null {
  const setting = env.TORVEL_CUPS || env.CUPS_SERVER || SOCKET_PATHS.find((path) => existsSync(path));
  if (!setting) return null;
  if (setting.startsWith('/')) return { socketPath: setting };
  const [, host = setting, port = 631] = /^(.*):(\d+)$/.exec(setting) ?? [];
  return { host, port: Number(port) };
}
