/** A census made small enough for one event of the telemetry. */
import type { CensusPrinter, PrinterCensus, UsbPort } from '../../../../../printing/records.ts';
import { printerVerdict } from './verdict.ts';

const MOST_PRINTERS = 15;
const MOST_CHARACTERS = 3600;

export const cut = (text: string | null | undefined, length: number) => (text ?? '').slice(0, length);

export function censusDetails(
  till: object,
  census: PrinterCensus,
  selected: string,
  printing: { mode: object; direct: object },
) {
  const { usb = [], lpt = [], printers = [] } = census;
  const verdict = printerVerdict(census, selected);
  const details = {
    ...till,
    ok: true,
    verdict: verdict.code,
    verdict_text: cut(verdict.text, 200),
    selected: cut(selected, 60),
    default: cut(census.default, 60),
    ...printing.mode,
    usb_ports: usb.map(({ port }) => port).join(','),
    usb_ids: cut(usb.map((device) => `${device.port || '?'}=${idsOf(device) || '?'}`).join(','), 200),
    devs: [
      ...usb.map(usbEntry),
      ...lpt.map(({ port = '', pnp }) => ({ bus: 'lpt', port, pnp: cut(pnp, 48) })),
    ].slice(0, 6),
    ...printing.direct,
    helper_v: census.v ?? '',
    // Those that print to a file come last, and are the first to be left out.
    printers: printers
      .toSorted((one, other) => Number(Boolean(one.virtual)) - Number(Boolean(other.virtual)))
      .slice(0, MOST_PRINTERS)
      .map((printer) =>
        printerEntry(
          printer,
          usb.find(({ port }) => port?.toLowerCase() === printer.port?.toLowerCase()),
        ),
      ),
  };
  while (details.printers.length > 1 && JSON.stringify(details).length > MOST_CHARACTERS)
    details.printers.pop();
  return details;
}

/** "0416:5011" */
function idsOf(device?: UsbPort): string {
  const found = /VID_([\da-f]{4})&PID_([\da-f]{4})/i.exec(device?.hwid ?? '');
  return found ? `${found[1]}:${found[2]}`.toUpperCase() : '';
}

const modelOf = (device?: UsbPort) => cut(`${device?.mfg ?? ''} ${device?.mdl ?? ''}`.trim(), 48);

function usbEntry(device: UsbPort) {
  const { port = '', pnp, cmd, asked = 0 } = device;
  return {
    bus: 'usb',
    port,
    vid: idsOf(device),
    pnp: cut(pnp, 48),
    m: modelOf(device),
    cmd: cut(cmd, 40),
    asked,
  };
}

function printerEntry(printer: CensusPrinter, device?: UsbPort) {
  const jobs = (printer.job_list ?? []).slice(0, 3);
  return {
    n: cut(printer.name, 40),
    port: cut(printer.port, 20),
    drv: cut(printer.driver, 40),
    vid: idsOf(device),
    def: printer.default ? 1 : 0,
    virt: printer.virtual ? 1 : 0,
    usb: printer.usb_present == null ? null : Number(printer.usb_present),
    off: printer.work_offline ? 1 : 0,
    st: (printer.status ?? []).join(','),
    jobs: printer.jobs ?? 0,
    old_s: printer.oldest_job_sec ?? 0,
    // What is undefined is left out of the JSON.
    jl:
      printer.jobs > 0
        ? jobs.map(({ doc, status = [], age_sec = 0 }) => ({
            doc: cut(doc, 30),
            st: status.join(','),
            age: age_sec,
          }))
        : undefined,
    m: modelOf(device) || undefined,
    cmd: cut(device?.cmd, 40) || undefined,
    pnp: cut(device?.pnp, 48) || undefined,
  };
}
