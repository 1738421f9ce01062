/*
 * Sends IPP requests to CUPS over HTTP and decodes the answers. Every operation goes through
 * `sendIppRequest`, which builds the groups, posts them with `postToCups` and throws a `CupsError`
 * for a refusal. A failure to connect stays a plain `Error`, and callers rely on this difference.
 * The client keeps only its address and signal, so its requests do not depend on each other.
 */
import { type IncomingMessage, request } from 'node:http';
import { userInfo } from 'node:os';
import { buffer } from 'node:stream/consumers';
import type { CupsAddress } from './address.ts';
import {
  attributesOfGroup,
  decodeMessage,
  encodeMessage,
  FIRST_ATTRIBUTES,
  firstText,
  type IppAttributes,
  IppGroup,
  type IppMessage,
  IppOperation,
  IppStatus,
} from './ipp.ts';

/** CUPS has answered, but with an error. */
export class CupsError extends Error {
  readonly status: number;
  constructor(status: number, message: string) {
    super(message);
    this.status = status;
  }
}

/**
 * The class is checked first, because a connection failure is a plain `Error` without an IPP
 * status.
 */
export const isNotFound = (error: unknown) =>
  error instanceof CupsError && error.status === IppStatus.notFound;

/**
 * Without `printer`, the request goes to the server as a whole. `attributes` join the operation
 * group, while `job` gets a group of its own.
 */
interface IppRequest {
  printer?: string;
  attributes?: IppAttributes;
  job?: IppAttributes;
  document?: Uint8Array;
}

/**
 * Sends requests to CUPS directly. The commands `lp` and `lpstat` take twenty times as long, and
 * their output is text for people.
 */
export function createCupsClient(address: CupsAddress | null, signal?: AbortSignal) {
  async function postToCups(path: string, body: Buffer): Promise<IncomingMessage> {
    // A missing address is reported only when a request is made, so a client can be created on a
    // machine without CUPS.
    if (!address) throw new Error('На этом компьютере нет службы печати (CUPS)');
    const headers = { 'content-type': 'application/ipp' };
    return new Promise((resolve, reject) => {
      // An abort through `signal` while waiting for the answer also arrives as an `error` event,
      // so it is rejected with the same text as a lost connection.
      request({ ...address, method: 'POST', path, headers, signal, agent: false }, resolve)
        .on('error', (error) => reject(new Error(`Служба печати не отвечает: ${error.message}`)))
        .end(body);
    });
  }

  async function sendIppRequest(
    code: number,
    { printer, attributes, job, document }: IppRequest,
  ): Promise<IppMessage> {
    // The name is escaped because it may hold a slash or a space: `A/B` gives `/printers/A%2FB`.
    // The same path is used in `printer-uri` below.
    const path = printer === undefined ? '/' : `/printers/${encodeURIComponent(printer)}`;
    // `encodeMessage` writes the attributes in the order of these keys, so `FIRST_ATTRIBUTES` must
    // stay in front. An undefined `printer-uri` is left out of the message.
    const operationAttributes = {
      ...FIRST_ATTRIBUTES,
      'printer-uri': printer === undefined ? undefined : `ipp://localhost${path}`,
      ...attributes,
      'requesting-user-name': userInfo().username,
    };
    const groups = [
      { tag: IppGroup.operation, attributes: operationAttributes },
      ...(job ? [{ tag: IppGroup.job, attributes: job }] : []),
    ];
    const response = await postToCups(
      path,
      encodeMessage({ code, id: 1, groups, document: document ?? Buffer.of() }),
    );
    const body = await buffer(response);
    // Any other HTTP status becomes `forbidden`, whatever its number. As a `CupsError`, it tells
    // callers that the server did answer.
    if (response.statusCode !== 200) {
      throw new CupsError(IppStatus.forbidden, `Служба печати отказала: HTTP ${response.statusCode}`);
    }
    const answer = decodeMessage(body);
    // Codes below 0x100 count as success, not just 0. If a refusal has no text, the message shows
    // its code in decimal: 0x406 gives 1030.
    if (answer.code < 0x100) return answer;
    const reason = firstText(attributesOfGroup(answer, IppGroup.operation)[0]?.['status-message']);
    throw new CupsError(answer.code, reason || `Служба печати отказала: код ${answer.code}`);
  }

  /** Without any printers, CUPS answers "not found". That is an empty list, not an error. */
  async function requestPrinters(code: number, wanted: string[]): Promise<IppAttributes[]> {
    try {
      return attributesOfGroup(
        await sendIppRequest(code, { attributes: { 'requested-attributes': wanted } }),
        IppGroup.printer,
      );
    } catch (error) {
      if (isNotFound(error)) return [];
      throw error;
    }
  }

  async function defaultPrinter(): Promise<string> {
    // If no default printer is found, the list is empty and the name becomes an empty string.
    const [printer] = await requestPrinters(IppOperation.getDefault, ['printer-name']);
    return firstText(printer?.['printer-name']);
  }

  return {
    sendIppRequest,
    defaultPrinter,
    printers: (wanted: string[]) => requestPrinters(IppOperation.getPrinters, wanted),

    async printerAttributes(printer: string, wanted: string[]): Promise<IppAttributes> {
      const attributes = { 'requested-attributes': wanted };
      // Unlike `requestPrinters`, this lets "not found" reach the caller. The empty object only
      // stands for a successful answer without a printer group.
      return (
        attributesOfGroup(
          await sendIppRequest(IppOperation.getPrinterAttributes, { printer, attributes }),
          IppGroup.printer,
        )[0] ?? {}
      );
    },

    /** Returns the number of the print job. */
    async print(printer: string, title: string, format: string, document: Uint8Array, job?: IppAttributes) {
      const attributes = { 'job-name': title, 'document-format': format };
      const answer = await sendIppRequest(IppOperation.printJob, { printer, attributes, job, document });
      return Number(attributesOfGroup(answer, IppGroup.job)[0]?.['job-id'] ?? 0);
    },
  };
}
