import { crc32, deflateSync, inflateSync } from 'node:zlib';
import type { Picture } from '../../../app/printing/picture.ts';

/** Takes the picture out of a PDF that the till has made. It can't read other PDFs. */
export function pictureFromPdf(pdf: Uint8Array): Picture {
  const text = Buffer.from(pdf).toString('latin1');
  const page = /\/MediaBox\[0 0 ([\d.]+)/.exec(text);
  const image = /\/Width (\d+)\/Height (\d+).*?\/Length (\d+)>>stream\n/.exec(text);
  if (!page || !image) throw new Error('The PDF holds no picture of a receipt');
  const [width = 0, height = 0, length = 0] = image.slice(1).map(Number);
  const start = image.index + image[0].length;
  const dpi = Math.round((width * 720) / Number(page[1])) / 10;
  return { width, height, dpi, rows: inflateSync(pdf.subarray(start, start + length)) };
}

function pngChunk(type: string, content: Uint8Array): Buffer {
  const typeAndContent = Buffer.concat([Buffer.from(type), content]);
  const chunkBytes = Buffer.alloc(typeAndContent.length + 8);
  chunkBytes.writeUInt32BE(content.length);
  typeAndContent.copy(chunkBytes, 4);
  chunkBytes.writeUInt32BE(crc32(typeAndContent), typeAndContent.length + 4);
  return chunkBytes;
}

export function pngOf({ width, height, rows }: Picture): Buffer {
  const stride = width / 8;
  // In a PNG each row begins with a filter byte, here 0 for no filter. White is 1, so all bits are inverted.
  const filteredRows = Buffer.alloc((stride + 1) * height);
  for (let at = 0; at < rows.length; at++) filteredRows[at + Math.floor(at / stride) + 1] = ~rows[at]!;
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  header[8] = 1;
  const signature = Buffer.from('89504e470d0a1a0a', 'hex');
  return Buffer.concat([
    signature,
    pngChunk('IHDR', header),
    pngChunk('IDAT', deflateSync(filteredRows)),
    pngChunk('IEND', Buffer.of()),
  ]);
}
