import { existsSync } from 'node:fs';

export type CupsAddress = { socketPath: string } | { host: string; port: number };

const SOCKET_PATHS = ['/run/cups/cups.sock', '/var/run/cupsd'];

/**
 * The address of the print service CUPS, or null when this machine has none. `TORVEL_CUPS` names a print
 * server that is used in place of the system's own. It holds "host:port" or the path of a socket, and so does
 * `CUPS_SERVER`.
 */
export function cupsAddress(env = process.env): CupsAddress | null {
  const setting = env.TORVEL_CUPS || env.CUPS_SERVER || SOCKET_PATHS.find((path) => existsSync(path));
  if (!setting) return null;
  if (setting.startsWith('/')) return { socketPath: setting };
  const [, host = setting, port = 631] = /^(.*):(\d+)$/.exec(setting) ?? [];
  return { host, port: Number(port) };
}
