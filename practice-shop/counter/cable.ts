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
const SPEEDS: Record<number, number> = {
  11: 2400,
  12: 4800,
  13: 9600,
  14: 19200,
  15: 38400,
  4097: 57600,
  4098: 115200,
};
/** Where they lie in it: some bits of its third word. */
const SPEED = { offset: 8, bits: 0o10017 };

function speedOf(port: number): number | undefined {
  const mode = Buffer.alloc(TERMIOS_BYTES);
  koffi.load('libc.so.6').func('int tcgetattr(int fd, void *mode)')(port, mode);
  return SPEEDS[mode.readUInt32LE(SPEED.offset) & SPEED.bits];
}

function openTerminal(): { device: number; port: number; name: string } {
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

/** `hear` gets what the till sends. The cable is plugged in at once, and keeps its path when it is plugged in again. */
export function createCable(hear: (bytes: Buffer) => void = () => {}, at?: string) {
  const path = at ?? join(mkdtempSync(join(tmpdir(), 'cable-')), 'tty');
  let plugged: { device: number; port: number; stream: ReadStream } | undefined;

  function plugIn(): void {
    if (plugged) return;
    const { device, port, name } = openTerminal();
    const stream = new ReadStream(device).on('data', hear).on('error', () => {});
    symlinkSync(name, path);
    plugged = { device, port, stream };
  }

  function unplug(): void {
    if (!plugged) return;
    rmSync(path);
    closeSync(plugged.port);
    plugged.stream.destroy();
    plugged = undefined;
  }

  plugIn();
  return {
    path,
    plugIn,
    unplug,
    /** To the till. */
    send: (bytes: Uint8Array | string) => void (plugged && writeSync(plugged.device, Buffer.from(bytes))),
    /** The speed at which the till last opened it. */
    speed: () => plugged && speedOf(plugged.port),
    /** The device takes no more bytes: a long write of the till gets stuck. */
    stall: () => void plugged?.stream.pause(),
    /** It takes them again, those that wait in the cable first. */
    flow: () => void plugged?.stream.resume(),
    close(): void {
      unplug();
      if (!at) rmSync(dirname(path), { recursive: true, force: true });
    },
  };
}
