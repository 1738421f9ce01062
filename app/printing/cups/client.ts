import { type IncomingMessage, request } from 'node:http';
import { userInfo } from 'node:os';
import { buffer } from 'node:stream/consumers';
import type { CupsAddress } from './address.ts';
import {
  type Attributes,
  decodeMessage,
  encodeMessage,
  Group,
  groupsOf,
  type Message,
  OPENING,
  Operation,
  Status,
  textOf,
} from './ipp.ts';

/** CUPS has answered, and the answer is no. */
export class CupsRefusal extends Error {
  readonly status: number;
  constructor(status: number, message: string) {
    super(message);
    this.status = status;
  }
}

export const isNotFound = (error: unknown) =>
  error instanceof CupsRefusal && error.status === Status.notFound;

interface Question {
  printer?: string;
  attributes?: Attributes;
  job?: Attributes;
  document?: Uint8Array;
}

/** Speaks to CUPS itself: its commands `lp` and `lpstat` take twenty times as long, and answer in prose. */
export function cupsClient(address: CupsAddress | null, signal?: AbortSignal) {
  async function post(path: string, body: Buffer): Promise<IncomingMessage> {
    if (!address) throw new Error('На этом компьютере нет службы печати (CUPS)');
    const headers = { 'content-type': 'application/ipp' };
    return new Promise((resolve, reject) => {
      request({ ...address, method: 'POST', path, headers, signal, agent: false }, resolve)
        .on('error', (error) => reject(new Error(`Служба печати не отвечает: ${error.message}`)))
        .end(body);
    });
  }

  async function ask(code: number, { printer, attributes, job, document }: Question): Promise<Message> {
    const path = printer === undefined ? '/' : `/printers/${encodeURIComponent(printer)}`;
    const own = {
      ...OPENING,
      'printer-uri': printer === undefined ? undefined : `ipp://localhost${path}`,
      ...attributes,
      'requesting-user-name': userInfo().username,
    };
    const groups = [
      { tag: Group.operation, attributes: own },
      ...(job ? [{ tag: Group.job, attributes: job }] : []),
    ];
    const response = await post(
      path,
      encodeMessage({ code, id: 1, groups, document: document ?? Buffer.of() }),
    );
    const body = await buffer(response);
    if (response.statusCode !== 200) {
      throw new CupsRefusal(Status.forbidden, `Служба печати отказала: HTTP ${response.statusCode}`);
    }
    const answer = decodeMessage(body);
    if (answer.code < 0x100) return answer;
    const reason = textOf(groupsOf(answer, Group.operation)[0]?.['status-message']);
    throw new CupsRefusal(answer.code, reason || `Служба печати отказала: код ${answer.code}`);
  }

  /** "Not found" is how CUPS says that a list is empty. */
  async function printersOf(code: number, wanted: string[]): Promise<Attributes[]> {
    try {
      return groupsOf(await ask(code, { attributes: { 'requested-attributes': wanted } }), Group.printer);
    } catch (error) {
      if (isNotFound(error)) return [];
      throw error;
    }
  }

  async function defaultPrinter(): Promise<string> {
    const [printer] = await printersOf(Operation.getDefault, ['printer-name']);
    return textOf(printer?.['printer-name']);
  }

  return {
    ask,
    defaultPrinter,
    printers: (wanted: string[]) => printersOf(Operation.getPrinters, wanted),

    async printer(printer: string, wanted: string[]): Promise<Attributes> {
      const attributes = { 'requested-attributes': wanted };
      return (
        groupsOf(await ask(Operation.getPrinterAttributes, { printer, attributes }), Group.printer)[0] ?? {}
      );
    },

    /** Answers the job's number. */
    async print(printer: string, title: string, format: string, document: Uint8Array, job?: Attributes) {
      const attributes = { 'job-name': title, 'document-format': format };
      const answer = await ask(Operation.printJob, { printer, attributes, job, document });
      return Number(groupsOf(answer, Group.job)[0]?.['job-id'] ?? 0);
    },
  };
}
