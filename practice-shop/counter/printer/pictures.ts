import { crc32, deflateSync, inflateSync } from 'node:zlib';
import type { Picture } from '../../../app/printing/picture.ts';

/** The picture in a PDF of the till. It reads no other PDF. */
export function pictureInPdf(pdf: Uint8Array): Picture {
  const text = Buffer.from(pdf).toString('latin1');
  const page = /\/MediaBox\[0 0 ([\d.]+)/.exec(text);
  const image = /\/Width (\d+)\/Height (\d+).*?\/Length (\d+)>>stream\n/.exec(text);
  if (!page || !image) throw new Error('The PDF holds no picture of a receipt');
  const [width = 0, height = 0, length = 0] = image.slice(1).map(Number);
  const start = image.index + image[0].length;
  const dpi = Math.round((width * 720) / Number(page[1])) / 10;
  return { width, height, dpi, rows: inflateSync(pdf.subarray(start, start + length)) };
}

function chunk(type: string, content: Uint8Array): Buffer {
  const named = Buffer.concat([Buffer.from(type), content]);
  const whole = Buffer.alloc(named.length + 8);
  whole.writeUInt32BE(content.length);
  named.copy(whole, 4);
  whole.writeUInt32BE(crc32(named), named.length + 4);
  return whole;
}

export function pngOf({ width, height, rows }: Picture): Buffer {
  const stride = width / 8;
  // Each row begins with its filter, none; and in a PNG 1 is white.
  const lines = Buffer.alloc((stride + 1) * height);
  for (let at = 0; at < rows.length; at++) lines[at + Math.floor(at / stride) + 1] = ~rows[at]!;
  const head = Buffer.alloc(13);
  head.writeUInt32BE(width, 0);
  head.writeUInt32BE(height, 4);
  head[8] = 1;
  const signature = Buffer.from('89504e470d0a1a0a', 'hex');
  return Buffer.concat([
    signature,
    chunk('IHDR', head),
    chunk('IDAT', deflateSync(lines)),
    chunk('IEND', Buffer.of()),
  ]);
}
