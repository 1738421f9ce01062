/** A scanner on a cable, and some goods to hold before it: a touch is a scan. */
import type { DatabaseSync } from 'node:sqlite';
import { ean13, markingCode, weightSticker } from '../../goods/codes.ts';
import { safe } from '../../http.ts';
import { hasCables } from '../cable.ts';
import type { Device } from '../device.ts';
import { createPlug, type Sockets } from '../sockets.ts';

interface Thing {
  label: string;
  /** Its name in the catalogue, where that is not its label. */
  product?: string;
  code?(barcode: string): string;
}

/** No pack is sold twice, not even after the next start. */
let packs = Date.now() % 1_000_000;

const things: Thing[] = [
  { label: 'Молоко 2,5%, 1 л' },
  { label: 'Хлеб «Бородинский»', product: 'Хлеб «Бородинский», 400 г' },
  { label: 'Чай кенийский, 250 г' },
  {
    label: 'Яблоки «Апорт», 0,845 кг',
    product: 'Яблоки «Апорт»',
    code: (barcode) => weightSticker(barcode, 845),
  },
  { label: 'Рис «Камолино», 1 кг' },
  { label: 'Айран 2,5%, 0,5 л' },
  { label: 'Казы конская, 500 г' },
  {
    label: 'Сигареты с маркировкой',
    product: 'Сигареты «Алатау», пачка',
    code: (barcode) => markingCode(barcode, ++packs),
  },
  { label: 'Неизвестный код', code: () => ean13('460999900001') },
];

export function createScanner(sockets: Sockets, db: DatabaseSync) {
  const plug = createPlug(sockets, ['COM3', 'COM4']);
  let baud = 9600;

  /** Read at another speed than it was sent at, a byte is rubbish. */
  function send(bytes: Uint8Array | string): void {
    const cable = plug.cable();
    const sent = Buffer.from(bytes);
    cable?.send(cable.speed() === baud ? sent : sent.map((byte) => byte | 0xc0));
  }
  const scan = (code: string) => send(`${code}\r\n`);

  function show(place: string): void {
    const thing = things[Number(place)];
    if (!thing) return;
    const row = db.prepare('SELECT barcode FROM products WHERE name = ?').get(thing.product ?? thing.label);
    const barcode = String(row?.barcode ?? '');
    scan(thing.code?.(barcode) ?? barcode);
  }

  function view(): string {
    const keys = things.map(
      ({ label }, at) =>
        `<button type="button" class="key" data-act="scan" value="${at}"${plug.cable() ? '' : ' disabled'}>${safe(label)}</button>`,
    );
    return `<h2>Сканер</h2><div class="goods">${keys.join('')}${plug.view('Кабель сканера')}</div>`;
  }

  const device: Device = {
    place: 'hands',
    view,
    styles: new URL('scanner.css', import.meta.url),
    actions: { scan: show, plug: plug.plugInto },
    env: sockets.env,
    config: hasCables ? { scanner_mode: 'serial', scanner_port: 'COM3', scanner_baud: baud } : {},
    close: async () => plug.plugInto(''),
  };
  return {
    ...device,
    plugInto: plug.plugInto,
    scan,
    /** Bare bytes: half a code, two at once, rubbish. */
    send,
    setSpeed(speed: number): void {
      baud = speed;
    },
  };
}
