/** The messages of the Internet Printing Protocol (RFC 8010), as far as a till needs them. */

export const IppOperation = {
  printJob: 0x02,
  cancelJob: 0x08,
  getJobs: 0x0a,
  getPrinterAttributes: 0x0b,
  getDefault: 0x4001,
  getPrinters: 0x4002,
  getDevices: 0x400b,
} as const;

export const IppStatus = {
  ok: 0,
  forbidden: 0x401,
  notPossible: 0x404,
  notFound: 0x406,
  badFormat: 0x40a,
  notSupported: 0x501,
  notAccepting: 0x506,
} as const;

export const IppGroup = { operation: 1, job: 2, printer: 4 } as const;
export const PrinterState = { idle: 3, processing: 4, stopped: 5 } as const;
export const JobState = { pending: 3, held: 4, processing: 5, stopped: 6 } as const;

/** With this format, the print queue sends the bytes to the printer unchanged. */
export const RAW_FORMAT = 'application/vnd.cups-raw';

export type IppValue = string | number | boolean;
export type IppAttributes = Record<string, IppValue | IppValue[] | undefined>;

export interface IppMessage {
  /** In a request: the operation. In an answer: the status. */
  code: number;
  id: number;
  groups: { tag: number; attributes: IppAttributes }[];
  document: Uint8Array;
}

export const toValueList = (value: IppAttributes[string]): IppValue[] =>
  value === undefined ? [] : [value].flat();
export const firstText = (value: IppAttributes[string]) => String(toValueList(value)[0] ?? '');

export const attributesOfGroup = (message: IppMessage, tag: number): IppAttributes[] =>
  message.groups.filter((group) => group.tag === tag).map((group) => group.attributes);

/** Every message must begin with these two attributes, in this order. */
export const FIRST_ATTRIBUTES = { 'attributes-charset': 'utf-8', 'attributes-natural-language': 'en' };

const END_TAG = 3;
const [INTEGER, BOOLEAN, ENUM, RESOLUTION, TEXT, KEYWORD] = [0x21, 0x22, 0x23, 0x32, 0x41, 0x44];
const DOTS_PER_INCH = 3;

/**
 * The protocol has many types of text and numbers, and servers refuse a value of the wrong type. The
 * attribute's name decides the type.
 */
const tagsByName: [name: RegExp, tag: number][] = [
  [/-charset$/, 0x47],
  [/-language$/, 0x48],
  [/-uri$/, 0x45],
  [/-format$/, 0x49],
  [/-name$|-schemes$/, 0x42],
  [/-(message|info|model|id)$/, TEXT],
];

function tagForValue(name: string, value: IppValue): number {
  if (typeof value === 'boolean') return BOOLEAN;
  if (typeof value === 'string') return tagsByName.find(([ending]) => ending.test(name))?.[1] ?? KEYWORD;
  if (name.includes('-resolution')) return RESOLUTION;
  return /-(state|type)$/.test(name) ? ENUM : INTEGER;
}

function encodeInteger(number: number, length: 2 | 4): Buffer {
  const buffer = Buffer.alloc(length);
  buffer.writeIntBE(number, 0, length);
  return buffer;
}

function encodeValue(tag: number, value: IppValue): Buffer {
  if (typeof value === 'string') return Buffer.from(value);
  if (typeof value === 'boolean') return Buffer.of(Number(value));
  const number = encodeInteger(value, 4);
  return tag === RESOLUTION ? Buffer.concat([number, number, Buffer.of(DOTS_PER_INCH)]) : number;
}

function decodeValue(tag: number, value: Buffer): IppValue {
  if (tag === BOOLEAN) return value[0] === 1;
  if (tag === INTEGER || tag === ENUM) return value.readInt32BE();
  if (tag === RESOLUTION) return value.readInt32BE() * (value[8] === DOTS_PER_INCH ? 1 : 2.54);
  return value.toString();
}

export function encodeMessage({ code, id, groups, document }: IppMessage): Buffer {
  const parts: Uint8Array[] = [Buffer.of(2, 0), encodeInteger(code, 2), encodeInteger(id, 4)];
  for (const { tag, attributes } of groups) {
    parts.push(Buffer.of(tag));
    for (const [name, values] of Object.entries(attributes)) {
      for (const [at, value] of toValueList(values).entries()) {
        const kind = tagForValue(name, value);
        parts.push(Buffer.of(kind));
        // The second and later values of an attribute are sent without its name.
        for (const field of [Buffer.from(at ? '' : name), encodeValue(kind, value)]) {
          parts.push(encodeInteger(field.length, 2), field);
        }
      }
    }
  }
  return Buffer.concat([...parts, Buffer.of(END_TAG), document]);
}

/** Throws if the message is incomplete. */
export function decodeMessage(data: Buffer): IppMessage {
  const groups: IppMessage['groups'] = [];
  let position = 8;
  let name = '';
  const readField = () => {
    const start = position + 2;
    position = start + data.readUInt16BE(position);
    return data.subarray(start, position);
  };
  for (let tag = data.readUInt8(position++); tag !== END_TAG; tag = data.readUInt8(position++)) {
    if (tag < 0x10) {
      groups.push({ tag, attributes: Object.create(null) });
      continue;
    }
    name = readField().toString() || name;
    const value = decodeValue(tag, readField());
    const { attributes } = groups.at(-1)!;
    attributes[name] = name in attributes ? [...toValueList(attributes[name]), value] : value;
  }
  return { code: data.readUInt16BE(2), id: data.readInt32BE(4), groups, document: data.subarray(position) };
}
