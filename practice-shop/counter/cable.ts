/** A serial cable made of a pseudo-terminal: a till opens `path` as it would a COM port. Windows has none. */
import { closeSync, constants, mkdtempSync, openSync, rmSync, symlinkSync, writeSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { ReadStream } from 'node:tty';
import koffi from 'koffi';

export const hasCables = process.platform === 'linux';

export type Cable = ReturnType<typeof createCable>;

/** Larger than any system's `struct termios`. */
const TERMIOS_BYTES = 256;

/** The speeds that `termios` names by a number of its own. */
const SPEED_BY_CODE: Record<number, number> = {
  11: 2400,
  12: 4800,
  13: 9600,
  14: 19200,
  15: 38400,
  4097: 57600,
  4098: 115200,
};
/** Where they lie in it: some bits of its third word. */
const SPEED_FIELD = { offset: 8, bits: 0o10017 };

function portSpeed(port: number): number | undefined {
  const mode = Buffer.alloc(TERMIOS_BYTES);
  koffi.load('libc.so.6').func('int tcgetattr(int fd, void *mode)')(port, mode);
  return SPEED_BY_CODE[mode.readUInt32LE(SPEED_FIELD.offset) & SPEED_FIELD.bits];
}

function openPseudoTerminal(): { device: number; port: number; name: string } {
  const libc = koffi.load('libc.so.6');
  const flags = constants.O_RDWR | constants.O_NOCTTY;
  const device = openSync('/dev/ptmx', flags);
  libc.func('int unlockpt(int fd)')(device);
  const name: string = libc.func('const char *ptsname(int fd)')(device);
  // Held open here too: the device's end fails to read while nobody has the port.
  const port = openSync(name, flags);
  const mode = Buffer.alloc(TERMIOS_BYTES);
  libc.func('int tcgetattr(int fd, void *mode)')(port, mode);
  libc.func('void cfmakeraw(void *mode)')(mode);
  libc.func('int tcsetattr(int fd, int when, void *mode)')(port, 0, mode);
  return { device, port, name };
}

/** `onData` gets what the till sends. The cable is plugged in at once, and keeps its path when it is plugged in again. */
export function createCable(onData: (bytes: Buffer) => void = () => {}, givenPath?: string) {
  const path = givenPath ?? join(mkdtempSync(join(tmpdir(), 'cable-')), 'tty');
  let connection: { device: number; port: number; stream: ReadStream } | undefined;

  function plugIn(): void {
    if (connection) return;
    const { device, port, name } = openPseudoTerminal();
    const stream = new ReadStream(device).on('data', onData).on('error', () => {});
    symlinkSync(name, path);
    connection = { device, port, stream };
  }

  function unplug(): void {
    if (!connection) return;
    rmSync(path);
    closeSync(connection.port);
    connection.stream.destroy();
    connection = undefined;
  }

  plugIn();
  return {
    path,
    plugIn,
    unplug,
    /** To the till. */
    send: (bytes: Uint8Array | string) =>
      void (connection && writeSync(connection.device, Buffer.from(bytes))),
    /** The speed at which the till last opened it. */
    speed: () => connection && portSpeed(connection.port),
    /** The device takes no more bytes: a long write of the till gets stuck. */
    stall: () => void connection?.stream.pause(),
    /** It takes them again, those that wait in the cable first. */
    flow: () => void connection?.stream.resume(),
    close(): void {
      unplug();
      if (!givenPath) rmSync(dirname(path), { recursive: true, force: true });
    },
  };
}
