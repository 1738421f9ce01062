/*
 * Builds a whole ZIP archive in memory. Each file becomes a local entry, and a matching directory
 * record is collected alongside it; the directory and the end record follow the last entry. The
 * running `offset` ties the two parts together, so entries must be joined in the order in which
 * they were measured.
 */
import { crc32, deflateRawSync } from 'node:zlib';

const UTF8_NAMES = 0x800;
const DEFLATED = 8;
const FIRST_DOS_DAY = 0x21;

/** Little-endian fields, each as `[bytes, value]`. */
function littleEndianFields(...parts: [2 | 4, number][]): Buffer {
  return Buffer.concat(
    parts.map(([size, value]) => {
      const field = Buffer.alloc(size);
      field.writeUIntLE(value, 0, size);
      return field;
    }),
  );
}

/** Makes a ZIP archive of these files. Any name is allowed, so tests can make a malicious archive. */
export function zip(files: Record<string, string | Buffer>): Buffer {
  const entries: Buffer[] = [];
  const directory: Buffer[] = [];
  let offset = 0;
  for (const [path, content] of Object.entries(files)) {
    const [name, data] = [Buffer.from(path), Buffer.from(content)];
    const packed = deflateRawSync(data);
    // biome-ignore format: a table
    const sharedFields = littleEndianFields(
      [2, 20], [2, UTF8_NAMES], [2, DEFLATED], [2, 0], [2, FIRST_DOS_DAY],
      [4, crc32(data)], [4, packed.length], [4, data.length], [2, name.length], [2, 0],
    );
    // The fields shared with the directory record are built once, so sizes and checksum agree in
    // both places.
    const entry = Buffer.concat([littleEndianFields([4, 0x04034b50]), sharedFields, name, packed]);
    entries.push(entry);
    directory.push(
      littleEndianFields([4, 0x02014b50], [2, 20]),
      sharedFields,
      Buffer.alloc(10),
      littleEndianFields([4, offset]),
      name,
    );
    // If the first entry takes 100 bytes, the second record points to 100. After the loop,
    // `offset` is where the directory starts.
    offset += entry.length;
  }
  const directoryBytes = Buffer.concat(directory);
  const count = entries.length;
  const endRecord = littleEndianFields(
    [4, 0x06054b50],
    [4, 0],
    [2, count],
    [2, count],
    [4, directoryBytes.length],
    [4, offset],
    [2, 0],
  );
  return Buffer.concat([...entries, directoryBytes, endRecord]);
}
