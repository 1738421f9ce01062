import type { AddressInfo } from 'node:net';
import { RAW_FORMAT } from '../../../app/printing/cups/ipp.ts';
import type { Picture } from '../../../app/printing/picture.ts';
import { Answer, refuse } from '../../http.ts';
import type { Device } from '../device.ts';
import { pictureInPdf, pngOf } from './pictures.ts';
import { PRINTER_NAME, startPrintServer } from './print-server.ts';
import { createQueue, type Job } from './queue.ts';
import { createTape } from './tape.ts';
import { type Trouble, troubles } from './troubles.ts';
import { printerView } from './view.ts';

/** What the printer makes of each kind of job. Raw bytes leave no paper; `printed` keeps them. */
const languages: Record<string, (document: Uint8Array) => Picture[]> = {
  'application/pdf': (pdf) => [pictureInPdf(pdf)],
  [RAW_FORMAT]: () => [],
};

/** A receipt printer behind a print queue, which a till reaches as it would reach CUPS. */
export async function createPrinter() {
  const tape = createTape();
  const printed: Job[] = [];
  const queue = createQueue((job) => {
    printed.push(job);
    try {
      const pictures = languages[job.format]!(job.document);
      for (let copy = 0; copy < job.copies; copy++)
        for (const picture of pictures) tape.add(picture, job.title);
    } catch (error) {
      console.error('[practice-printer]', error);
    }
  });
  const server = await startPrintServer(queue, Object.keys(languages));
  const address = { host: '127.0.0.1', port: (server.address() as AddressInfo).port };

  const device: Device = {
    place: 'tape',
    view: () => printerView(tape, queue),
    styles: new URL('printer.css', import.meta.url),
    actions: {
      'tear-off': tape.tearOff,
      trouble: (name) =>
        Object.hasOwn(troubles, name) ? queue.suffer(name as Trouble) : refuse(400, 'Такой неполадки нет'),
    },
    file(name) {
      const paper = tape.papers.find(({ id }) => name === `${id}.png`);
      const headers = { 'content-type': 'image/png', 'cache-control': 'max-age=86400' };
      return paper && new Answer(200, pngOf(paper), headers);
    },
    env: { TORVEL_CUPS: `${address.host}:${address.port}` },
    config: {
      print_settings: {
        printer_name: PRINTER_NAME,
        paper_width: 58,
        auto_print: true,
        left_padding: 2,
        right_padding: 2,
        adopted_at: new Date().toISOString(),
      },
    },
    close: () =>
      new Promise((closed) => {
        server.close(() => closed());
        server.closeAllConnections();
      }),
  };

  return {
    ...device,
    name: PRINTER_NAME,
    address,
    papers: tape.papers,
    paper: tape.paper,
    tearOff: tape.tearOff,
    /** The jobs that wait in the queue, and those that have left it for the printer. */
    waiting: queue.waiting,
    printed,
    misbehave: queue.suffer,
    behave: () => queue.suffer('none'),
  };
}
