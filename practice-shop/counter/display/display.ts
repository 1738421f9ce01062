/** The customer's display: eight characters on a cable. At another speed than its own it stays as it is. */
import { hasCables } from '../cable.ts';
import type { Device } from '../device.ts';
import { createPlug, type Sockets } from '../sockets.ts';

const BAUD = 2400;
const WIDTH = 8;
const IDLE = '0.00';
/** Both begin a command of three bytes. */
const COMMANDS = [0x1b, 0x1f];
const CLEAR = 0x0c;

/** Seven strokes from the top one round to the middle one, and the point. */
const STROKES = [
  'M6 3h12',
  'M21 6v13',
  'M21 25v13',
  'M6 41h12',
  'M3 25v13',
  'M3 6v13',
  'M6 22h12',
  'M12 41h0',
];
// biome-ignore format: a table
const LIT: Record<string, string> = {
  0: '012345', 1: '12', 2: '01346', 3: '01236', 4: '1256', 5: '02356', 6: '023456', 7: '012', 8: '0123456', 9: '012356',
  '-': '6', '.': '7',
};

function sign(character: string): string {
  const lit = LIT[character] ?? '';
  const drawn = STROKES.map(
    (path, at) => `<path d="${path}"${lit.includes(`${at}`) ? ' class="lit"' : ''}/>`,
  );
  return `<svg viewBox="0 0 24 44">${(character === '.' ? drawn.slice(-1) : drawn.slice(0, -1)).join('')}</svg>`;
}

export function createDisplay(sockets: Sockets) {
  let text = '';
  let toSkip = 0;
  const heard: number[] = [];

  function hear(bytes: Buffer): void {
    if (plug.cable()?.speed() !== BAUD) return;
    heard.push(...bytes);
    heard.splice(0, heard.length - 1000);
    for (const byte of bytes) {
      if (toSkip > 0) toSkip -= 1;
      else if (COMMANDS.includes(byte)) toSkip = 2;
      else if (byte === CLEAR) text = '';
      else if (byte >= 0x20) text = (text + String.fromCharCode(byte)).slice(-WIDTH);
    }
  }

  const plug = createPlug(sockets, ['COM2', 'COM5'], hear);
  const shown = () => (plug.cable() ? text || IDLE : '').padStart(WIDTH);
  function plugInto(socket: string): void {
    text = '';
    plug.plugInto(socket);
  }

  const device: Device = {
    place: 'display',
    view: () => `<div class="digits">${[...shown()].map(sign).join('')}</div>${plug.view('Кабель дисплея')}`,
    styles: new URL('display.css', import.meta.url),
    actions: { plug: plugInto },
    env: sockets.env,
    config: hasCables ? { customer_display_enabled: true, customer_display_port: 'COM2' } : {},
    close: async () => plug.plugInto(''),
  };
  return {
    ...device,
    plugInto,
    /** What the customer reads. */
    shows: () => shown().trim(),
    /** The latest bytes from the till. */
    heard,
  };
}
