/**
 * A serial cable for practice devices. It is a pseudo-terminal, and the till opens its `path` like a COM
 * port. Windows has no pseudo-terminals.
 */
import { closeSync, constants, mkdtempSync, openSync, rmSync, symlinkSync, writeSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { ReadStream } from 'node:tty';
import koffi from 'koffi';

export const hasCables = process.platform === 'linux';

export type Cable = ReturnType<typeof createCable>;

/** Larger than any system's `struct termios`. */
const TERMIOS_BYTES = 256;

/** Speeds in bits per second, by their code in `termios`. */
const SPEED_BY_CODE: Record<number, number> = {
  11: 2400,
  12: 4800,
  13: 9600,
  14: 19200,
  15: 38400,
  4097: 57600,
  4098: 115200,
};
/** Where `termios` has the code of the speed: in some bits of its third 32-bit word. */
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
  // Keep the till's end open here too. Otherwise reading from `device` fails while the till has the
  // port closed.
  const port = openSync(name, flags);
  const mode = Buffer.alloc(TERMIOS_BYTES);
  libc.func('int tcgetattr(int fd, void *mode)')(port, mode);
  libc.func('void cfmakeraw(void *mode)')(mode);
  libc.func('int tcsetattr(int fd, int when, void *mode)')(port, 0, mode);
  return { device, port, name };
}

/**
 * `onData` gets the bytes from the till. The cable is plugged in at the start, and its path stays the same
 * after `unplug` and `plugIn`.
 */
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
    /** Sends bytes to the till. */
    send: (bytes: Uint8Array | string) =>
      void (connection && writeSync(connection.device, Buffer.from(bytes))),
    /** The speed that the till last set on this port. */
    speed: () => connection && portSpeed(connection.port),
    /** Stops reading from the till, so that a long write of the till gets stuck. */
    stall: () => void connection?.stream.pause(),
    /** Reads from the till again. The bytes that wait in the cable come first. */
    flow: () => void connection?.stream.resume(),
    close(): void {
      unplug();
      if (!givenPath) rmSync(dirname(path), { recursive: true, force: true });
    },
  };
}
