/** As much of a CUPS as a till asks of it, with one queue. */
import { once } from 'node:events';
import { createServer, type Server } from 'node:http';
import { buffer } from 'node:stream/consumers';
import {
  type Attributes,
  decodeMessage,
  encodeMessage,
  Group,
  groupsOf,
  type Message,
  OPENING,
  Operation,
  PrinterState,
  Status,
  textOf,
} from '../../../app/printing/cups/ipp.ts';
import type { Queue } from './queue.ts';
import { OWN_PORT } from './troubles.ts';

export const PRINTER_NAME = 'Torvel-Practice';

interface Reply {
  code?: number;
  message?: string;
  printers?: Attributes[];
  jobs?: Attributes[];
}

const NOT_FOUND = { code: Status.notFound, message: 'Такого принтера нет' };
const FORBIDDEN = { code: Status.forbidden, message: 'Отказано в доступе' };

function describe({ condition, waiting }: Queue): Attributes {
  const { reason, uri, remote, refuses } = condition();
  const working = waiting.length ? PrinterState.processing : PrinterState.idle;
  return {
    'printer-name': PRINTER_NAME,
    'printer-info': 'Учебный принтер',
    'printer-make-and-model': 'Torvel Practice',
    'printer-type': remote ? 2 : 0,
    'printer-state': reason === 'paused' ? PrinterState.stopped : working,
    'printer-state-reasons': reason ?? 'none',
    'printer-is-accepting-jobs': refuses !== 'printing',
    'printer-resolution-default': 203,
    'device-uri': uri ?? OWN_PORT,
  };
}

function reply(queue: Queue, request: Message, formats: string[]): Reply {
  const [asked = {}] = groupsOf(request, Group.operation);
  const { holds, jobMessage, plugged = OWN_PORT, noDefault, removed, refuses } = queue.condition();
  const printer = { printers: [describe(queue)] };
  if (removed) return NOT_FOUND;
  if (request.code === Operation.getPrinters) return printer;
  if (request.code === Operation.getDefault) return noDefault ? NOT_FOUND : printer;
  if (request.code === Operation.getDevices) {
    const device = { 'device-info': 'Torvel Practice', 'device-id': 'MFG:Torvel;MDL:Practice;CMD:ESC/POS;' };
    return { printers: plugged ? [{ ...device, 'device-uri': plugged }] : [] };
  }
  if (!textOf(asked['printer-uri']).toLowerCase().endsWith(`/${PRINTER_NAME.toLowerCase()}`))
    return NOT_FOUND;

  switch (request.code) {
    case Operation.getPrinterAttributes:
      return printer;

    case Operation.printJob: {
      const format = textOf(asked['document-format']);
      if (refuses === 'printing')
        return { code: Status.notAccepting, message: 'Принтер не принимает задания' };
      if (!formats.includes(format))
        return { code: Status.badFormat, message: `Формат ${format} неизвестен` };
      const copies = Number(groupsOf(request, Group.job)[0]?.copies ?? 1);
      const title = textOf(asked['job-name']);
      return { jobs: [{ 'job-id': queue.add({ title, format, copies, document: request.document }) }] };
    }

    case Operation.getJobs:
      if (refuses === 'showing-jobs') return FORBIDDEN;
      return {
        jobs: queue.waiting.map(({ id, title, queuedAt }) => ({
          'job-id': id,
          'job-name': title,
          'job-state': holds,
          'job-printer-state-message': jobMessage,
          'time-at-creation': Math.floor(queuedAt / 1000),
        })),
      };

    case Operation.cancelJob: {
      if (refuses === 'deleting') return FORBIDDEN;
      const at = queue.waiting.findIndex(({ id }) => id === asked['job-id']);
      if (at < 0) return { code: Status.notFound, message: 'Такого задания нет' };
      queue.waiting.splice(at, 1);
      return {};
    }

    default:
      return { code: Status.notSupported };
  }
}

function answer(queue: Queue, request: Message, formats: string[]): Buffer {
  const { code = Status.ok, message, printers = [], jobs = [] } = reply(queue, request, formats);
  const groups = [
    { tag: Group.operation, attributes: { ...OPENING, 'status-message': message } },
    ...printers.map((attributes) => ({ tag: Group.printer, attributes })),
    ...jobs.map((attributes) => ({ tag: Group.job, attributes })),
  ];
  return encodeMessage({ code, id: request.id, groups, document: Buffer.of() });
}

export async function startPrintServer(queue: Queue, formats: string[]): Promise<Server> {
  const server = createServer(async (request, response) => {
    try {
      if (request.headers['content-type'] !== 'application/ipp') throw new Error('No IPP');
      const body = answer(queue, decodeMessage(await buffer(request)), formats);
      response.writeHead(200, { 'content-type': 'application/ipp' }).end(body);
    } catch {
      response.writeHead(400).end();
    }
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  return server;
}
