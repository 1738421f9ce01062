/**
 * The practice customer display: eight characters, on a serial cable. It ignores bytes that come at another
 * speed than `BAUD`.
 */
import { hasCables } from '../cable.ts';
import { type ComPorts, createCablePlug } from '../com-ports.ts';
import type { Device } from '../device.ts';

const BAUD = 2400;
const WIDTH = 8;
const IDLE_TEXT = '0.00';
/** Each of these bytes begins a command of three bytes. */
const COMMAND_PREFIXES = [0x1b, 0x1f];
const CLEAR = 0x0c;

/**
 * The seven segments of a digit: clockwise from the top, then the middle one. The last path is the
 * decimal point.
 */
const SEGMENT_PATHS = [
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
const LIT_SEGMENTS: Record<string, string> = {
  0: '012345', 1: '12', 2: '01346', 3: '01236', 4: '1256', 5: '02356', 6: '023456', 7: '012', 8: '0123456', 9: '012356',
  '-': '6', '.': '7',
};

function characterSvg(character: string): string {
  const litSegments = LIT_SEGMENTS[character] ?? '';
  const segments = SEGMENT_PATHS.map(
    (path, at) => `<path d="${path}"${litSegments.includes(`${at}`) ? ' class="lit"' : ''}/>`,
  );
  return `<svg viewBox="0 0 24 44">${(character === '.' ? segments.slice(-1) : segments.slice(0, -1)).join('')}</svg>`;
}

export function createDisplay(comPorts: ComPorts) {
  let text = '';
  let bytesToSkip = 0;
  const heard: number[] = [];

  function receiveBytes(bytes: Buffer): void {
    if (plug.cable()?.speed() !== BAUD) return;
    heard.push(...bytes);
    heard.splice(0, heard.length - 1000);
    for (const byte of bytes) {
      if (bytesToSkip > 0) bytesToSkip -= 1;
      else if (COMMAND_PREFIXES.includes(byte)) bytesToSkip = 2;
      else if (byte === CLEAR) text = '';
      else if (byte >= 0x20) text = (text + String.fromCharCode(byte)).slice(-WIDTH);
    }
  }

  const plug = createCablePlug(comPorts, ['COM2', 'COM5'], receiveBytes);
  const shownText = () => (plug.cable() ? text || IDLE_TEXT : '').padStart(WIDTH);
  function plugInto(socket: string): void {
    text = '';
    plug.plugInto(socket);
  }

  const device: Device = {
    place: 'display',
    view: () =>
      `<div class="digits">${[...shownText()].map(characterSvg).join('')}</div>${plug.view('Кабель дисплея')}`,
    styles: new URL('display.css', import.meta.url),
    actions: { plug: plugInto },
    env: comPorts.env,
    config: hasCables ? { customer_display_enabled: true, customer_display_port: 'COM2' } : {},
    close: async () => plug.plugInto(''),
  };
  return {
    ...device,
    plugInto,
    /** The text that the customer sees. */
    shows: () => shownText().trim(),
    /** The latest bytes from the till. */
    heard,
  };
}
