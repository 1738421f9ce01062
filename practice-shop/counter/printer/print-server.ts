/** A small print server in place of CUPS, with one queue. It supports what the till asks of CUPS. */
import { once } from 'node:events';
import { createServer, type Server } from 'node:http';
import { buffer } from 'node:stream/consumers';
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
  PrinterState,
} from '../../../app/printing/cups/ipp.ts';
import type { PrintQueue } from './queue.ts';
import { PRINTER_URI } from './troubles.ts';

export const PRINTER_NAME = 'Torvel-Practice';

/**
 * What a request leads to, before it is encoded. Without a `code` the reply counts as successful.
 */
interface IppReply {
  code?: number;
  message?: string;
  printers?: IppAttributes[];
  jobs?: IppAttributes[];
}

const NOT_FOUND = { code: IppStatus.notFound, message: 'Такого принтера нет' };
const FORBIDDEN = { code: IppStatus.forbidden, message: 'Отказано в доступе' };

/**
 * Built anew for each request, so a change of trouble shows at once. Only the reason `paused`
 * makes the printer stopped. With any other trouble, such as no paper, it is processing while jobs
 * wait and idle otherwise, and the trouble shows in the reasons.
 */
function printerAttributes({ condition, waiting }: PrintQueue): IppAttributes {
  const { reason, uri, remote, refuses } = condition();
  const activeState = waiting.length ? PrinterState.processing : PrinterState.idle;
  return {
    'printer-name': PRINTER_NAME,
    'printer-info': 'Учебный принтер',
    'printer-make-and-model': 'Torvel Practice',
    'printer-type': remote ? 2 : 0,
    'printer-state': reason === 'paused' ? PrinterState.stopped : activeState,
    'printer-state-reasons': reason ?? 'none',
    'printer-is-accepting-jobs': refuses !== 'printing',
    'printer-resolution-default': 203,
    'device-uri': uri ?? PRINTER_URI,
  };
}

/**
 * The order of the checks matters. A removed printer answers nothing but "not found", even to a
 * search for devices. The next three operations are not about one printer, so they come before the
 * check of `printer-uri`, which all later operations must pass.
 */
function executeRequest(queue: PrintQueue, request: IppMessage, formats: string[]): IppReply {
  const [operationAttributes = {}] = attributesOfGroup(request, IppGroup.operation);
  // The default for `plugged` replaces only undefined. Null stays null and means that no device is
  // found.
  const { heldJobState, jobMessage, plugged = PRINTER_URI, noDefault, removed, refuses } = queue.condition();
  const printer = { printers: [printerAttributes(queue)] };
  if (removed) return NOT_FOUND;
  if (request.code === IppOperation.getPrinters) return printer;
  if (request.code === IppOperation.getDefault) return noDefault ? NOT_FOUND : printer;
  if (request.code === IppOperation.getDevices) {
    const device = { 'device-info': 'Torvel Practice', 'device-id': 'MFG:Torvel;MDL:Practice;CMD:ESC/POS;' };
    return { printers: plugged ? [{ ...device, 'device-uri': plugged }] : [] };
  }
  // Only the end of the address is compared, without regard to case, so any host and path before
  // the name will do.
  if (!firstText(operationAttributes['printer-uri']).toLowerCase().endsWith(`/${PRINTER_NAME.toLowerCase()}`))
    return NOT_FOUND;

  switch (request.code) {
    case IppOperation.getPrinterAttributes:
      return printer;

    case IppOperation.printJob: {
      const format = firstText(operationAttributes['document-format']);
      if (refuses === 'printing')
        return { code: IppStatus.notAccepting, message: 'Принтер не принимает задания' };
      if (!formats.includes(format))
        return { code: IppStatus.badFormat, message: `Формат ${format} неизвестен` };
      // A job without the attribute `copies` is printed once.
      const copies = Number(attributesOfGroup(request, IppGroup.job)[0]?.copies ?? 1);
      const title = firstText(operationAttributes['job-name']);
      // `add` returns the id at once and prints later, so the till gets its answer even if the job
      // is held.
      return { jobs: [{ 'job-id': queue.add({ title, format, copies, document: request.document }) }] };
    }

    // The jobs have no state of their own: all get the state and message of the present trouble.
    // `queuedAt` is in milliseconds, and the reply has whole seconds.
    case IppOperation.getJobs:
      if (refuses === 'showing-jobs') return FORBIDDEN;
      return {
        jobs: queue.waiting.map(({ id, title, queuedAt }) => ({
          'job-id': id,
          'job-name': title,
          'job-state': heldJobState,
          'job-printer-state-message': jobMessage,
          'time-at-creation': Math.floor(queuedAt / 1000),
        })),
      };

    case IppOperation.cancelJob: {
      if (refuses === 'deleting') return FORBIDDEN;
      const at = queue.waiting.findIndex(({ id }) => id === operationAttributes['job-id']);
      if (at < 0) return { code: IppStatus.notFound, message: 'Такого задания нет' };
      // Removes the job in place, because the queue itself prints from this same array. A copy
      // would leave the job to be printed when the trouble ends.
      queue.waiting.splice(at, 1);
      return {};
    }

    default:
      return { code: IppStatus.notSupported };
  }
}

/**
 * The operation group comes first, then one group for each printer and each job. The reply repeats
 * the id of the request, by which IPP matches the two.
 */
function executeAndEncodeReply(queue: PrintQueue, request: IppMessage, formats: string[]): Buffer {
  const { code = IppStatus.ok, message, printers = [], jobs = [] } = executeRequest(queue, request, formats);
  const groups = [
    { tag: IppGroup.operation, attributes: { ...FIRST_ATTRIBUTES, 'status-message': message } },
    ...printers.map((attributes) => ({ tag: IppGroup.printer, attributes })),
    ...jobs.map((attributes) => ({ tag: IppGroup.job, attributes })),
  ];
  return encodeMessage({ code, id: request.id, groups, document: Buffer.of() });
}

/**
 * Port 0 lets the system choose a free port. The promise resolves only when the server listens, so
 * the caller can read the port from `address()` right away.
 */
export async function startPrintServer(queue: PrintQueue, formats: string[]): Promise<Server> {
  const server = createServer(async (request, response) => {
    try {
      if (request.headers['content-type'] !== 'application/ipp') throw new Error('No IPP');
      const body = executeAndEncodeReply(queue, decodeMessage(await buffer(request)), formats);
      // An IPP error also goes out with HTTP status 200, since its code is inside the body. Status
      // 400 is for requests that are not IPP or that fail while they are read or executed.
      response.writeHead(200, { 'content-type': 'application/ipp' }).end(body);
    } catch {
      response.writeHead(400).end();
    }
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  return server;
}
