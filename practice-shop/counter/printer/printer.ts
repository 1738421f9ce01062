import type { AddressInfo } from 'node:net';
import { RAW_FORMAT } from '../../../app/printing/cups/ipp.ts';
import type { Picture } from '../../../app/printing/picture.ts';
import { Answer, refuse } from '../../http.ts';
import type { Device } from '../device.ts';
import { readEscpos } from './escpos.ts';
import { pictureFromPdf, pngOf } from './pictures.ts';
import { PRINTER_NAME, startPrintServer } from './print-server.ts';
import { createPrintQueue, type PrintJob } from './queue.ts';
import { openRawPort } from './raw-port.ts';
import { createTape } from './tape.ts';
import { type Trouble, troubles } from './troubles.ts';
import { type PrinterBody, printerView } from './view.ts';

/**
 * A practice receipt printer with a cash drawer. A till prints through a print queue, as with CUPS, or sends
 * bytes over the network to `rawPort`.
 */
export async function createPrinter(rawPort = 0) {
  const tape = createTape();
  const printed: PrintJob[] = [];
  const body: PrinterBody = { tapeWidth: 58, drawerPulses: 0, isDrawerOpen: false };

  function executeEscpos(bytes: Uint8Array): Picture[] {
    const { papers, drawerPulses } = readEscpos(bytes, body.tapeWidth);
    body.drawerPulses += drawerPulses;
    body.isDrawerOpen ||= drawerPulses > 0;
    return papers;
  }

  /** How the printer turns each kind of job into pictures. */
  const documentReaders: Record<string, (document: Uint8Array) => Picture[]> = {
    'application/pdf': (pdf) => [pictureFromPdf(pdf)],
    [RAW_FORMAT]: executeEscpos,
  };
  const queue = createPrintQueue((job) => {
    printed.push(job);
    try {
      const pictures = documentReaders[job.format]!(job.document);
      for (let copy = 0; copy < job.copies; copy++)
        for (const picture of pictures) tape.add(picture, job.title);
    } catch (error) {
      console.error('[practice-printer]', error);
    }
  });
  const server = await startPrintServer(queue, Object.keys(documentReaders));
  const address = { host: '127.0.0.1', port: (server.address() as AddressInfo).port };
  const network = await openRawPort(rawPort, queue.condition, (job) => {
    for (const paper of executeEscpos(job)) tape.add(paper, 'Чек по сети');
  });

  function misbehave(trouble: Trouble): void {
    queue.setTrouble(trouble);
    network.applyCondition();
  }

  const device: Device = {
    place: 'tape',
    view: () => printerView(tape, queue, body, network.address),
    styles: new URL('printer.css', import.meta.url),
    actions: {
      'tear-off': tape.tearOff,
      'change-tape': () => Object.assign(body, { tapeWidth: body.tapeWidth === 58 ? 80 : 58 }),
      'close-drawer': () => Object.assign(body, { isDrawerOpen: false }),
      trouble: (name) =>
        Object.hasOwn(troubles, name) ? misbehave(name as Trouble) : refuse(400, 'Такой неполадки нет'),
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
        network.close();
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
    /** `waiting` has the jobs in the queue, `printed` the jobs that have left the queue. */
    waiting: queue.waiting,
    printed,
    /**
     * `network` is the address for ESC/POS. `firstBytes` has the time when the first byte of each job
     * arrived there.
     */
    network: network.address,
    firstBytes: network.firstBytes,
    /** Tests can read the state of the drawer here, and change the width of the tape. */
    body,
    misbehave,
    behave: () => misbehave('none'),
  };
}
