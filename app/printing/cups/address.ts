import { existsSync } from 'node:fs';

export type CupsAddress = { socketPath: string } | { host: string; port: number };

const SOCKETS = ['/run/cups/cups.sock', '/var/run/cupsd'];

/** Where this machine's CUPS listens, or null when it has none. Both settings hold "host:port" or a socket's path. */
export function cupsAddress(env = process.env): CupsAddress | null {
  const named = env.TORVEL_CUPS || env.CUPS_SERVER || SOCKETS.find((path) => existsSync(path));
  if (!named) return null;
  if (named.startsWith('/')) return { socketPath: named };
  const [, host = named, port = 631] = /^(.*):(\d+)$/.exec(named) ?? [];
  return { host, port: Number(port) };
}
