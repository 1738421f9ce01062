/*
 * Writes a one-page PDF by hand: five numbered objects, then the table of their positions and the
 * trailer. The file is built as a latin1 string, in which one character is one byte, so string
 * lengths serve as byte lengths and offsets.
 */
import { promisify } from 'node:util';
import { deflate } from 'node:zlib';
import type { Picture } from '../picture.ts';

const compress = promisify(deflate);

const pdfStream = (entries: string, content: string) =>
  `<<${entries}/Length ${content.length}>>stream\n${content}\nendstream`;

/**
 * Makes a PDF with one page, exactly as large as the picture. Otherwise the filters of
 * the print queue could scale it.
 */
export async function pictureToPdf({ width, height, rows, dpi }: Picture): Promise<Buffer> {
  // PDF measures in points, 72 to the inch: 576 dots at 203 dpi give 204.296.
  const [wide, high] = [width, height].map((dots) => ((dots / dpi) * 72).toFixed(3));
  const imageEntries = `/Type/XObject/Subtype/Image/Width ${width}/Height ${height}/BitsPerComponent 1`;
  // An object's number is its place in this list, so the references such as `3 0 R` depend on the
  // order. `Decode[1 0]` makes a set bit black.
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Kids[3 0 R]/Count 1>>',
    `<</Type/Page/Parent 2 0 R/MediaBox[0 0 ${wide} ${high}]/Contents 4 0 R/Resources<</XObject<</I 5 0 R>>>>>>`,
    pdfStream('', `${wide} 0 0 ${high} 0 0 cm /I Do`),
    pdfStream(
      `${imageEntries}/ColorSpace/DeviceGray/Decode[1 0]/Filter/FlateDecode`,
      (await compress(rows, { level: 1 })).toString('latin1'),
    ),
  ];
  let file = '%PDF-1.4\n';
  let xrefTable = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n`;
  for (const [at, object] of objects.entries()) {
    // The offset must be taken before the object is appended. The first object starts after the 9
    // bytes of the header, so its entry begins with 0000000009.
    xrefTable += `${String(file.length).padStart(10, '0')} 00000 n \n`;
    file += `${at + 1} 0 obj\n${object}\nendobj\n`;
  }
  const trailer = `trailer<</Size ${objects.length + 1}/Root 1 0 R>>\nstartxref\n${file.length}\n%%EOF\n`;
  return Buffer.from(file + xrefTable + trailer, 'latin1');
}
