/**
 * A practice scanner on a serial cable. The page shows some goods, and a click on a product scans its code.
 */
import type { DatabaseSync } from 'node:sqlite';
import { ean13, markingCode, weightSticker } from '../../goods/codes.ts';
import { escapeHtml } from '../../http.ts';
import { hasCables } from '../cable.ts';
import { type ComPorts, createCablePlug } from '../com-ports.ts';
import type { Device } from '../device.ts';

interface CounterProduct {
  label: string;
  /** The name in the catalogue, if it differs from the label. */
  product?: string;
  code?(barcode: string): string;
}

/**
 * Every scanned pack gets a new number, also after a restart, because every real pack has its own
 * marking code.
 */
let lastPackNumber = Date.now() % 1_000_000;

const counterProducts: CounterProduct[] = [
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
    code: (barcode) => markingCode(barcode, ++lastPackNumber),
  },
  { label: 'Неизвестный код', code: () => ean13('460999900001') },
];

export function createScanner(comPorts: ComPorts, db: DatabaseSync) {
  const plug = createCablePlug(comPorts, ['COM3', 'COM4']);
  let baud = 9600;

  /** If the till reads at another speed than the scanner sends, it gets wrong bytes. */
  function send(bytes: Uint8Array | string): void {
    const cable = plug.cable();
    const sent = Buffer.from(bytes);
    cable?.send(cable.speed() === baud ? sent : sent.map((byte) => byte | 0xc0));
  }
  const scan = (code: string) => send(`${code}\r\n`);

  function scanProduct(index: string): void {
    const product = counterProducts[Number(index)];
    if (!product) return;
    const row = db
      .prepare('SELECT barcode FROM products WHERE name = ?')
      .get(product.product ?? product.label);
    const barcode = String(row?.barcode ?? '');
    scan(product.code?.(barcode) ?? barcode);
  }

  function scannerView(): string {
    const productButtons = counterProducts.map(
      ({ label }, at) =>
        `<button type="button" class="key" data-act="scan" value="${at}"${plug.cable() ? '' : ' disabled'}>${escapeHtml(label)}</button>`,
    );
    return `<h2>Сканер</h2><div class="goods">${productButtons.join('')}${plug.view('Кабель сканера')}</div>`;
  }

  const device: Device = {
    place: 'hands',
    view: scannerView,
    styles: new URL('scanner.css', import.meta.url),
    actions: { scan: scanProduct, plug: plug.plugInto },
    env: comPorts.env,
    config: hasCables ? { scanner_mode: 'serial', scanner_port: 'COM3', scanner_baud: baud } : {},
    close: async () => plug.plugInto(''),
  };
  return {
    ...device,
    plugInto: plug.plugInto,
    scan,
    /** Sends bytes as they are, for example half a code, two codes together, or rubbish. */
    send,
    setSpeed(speed: number): void {
      baud = speed;
    },
  };
}
