/** Shortens the host's report about all printers (the census), so that it fits into one telemetry event. */
import type { CensusPrinter, PrinterCensus, UsbPort } from '../../../../../printing/records.ts';
import { printerVerdict } from './verdict.ts';

/**
 * This cap by number comes first; the limit on characters may then remove more printers.
 */
const MAX_PRINTERS = 15;
/**
 * Counts the characters of the JSON text, not its bytes, so a Cyrillic letter counts as one.
 */
const MAX_CHARACTERS = 3600;

/**
 * A missing text becomes an empty string, so the field stays in the JSON.
 */
export const truncate = (text: string | null | undefined, length: number) => (text ?? '').slice(0, length);

export function censusDetails(
  till: object,
  census: PrinterCensus,
  selected: string,
  printing: { mode: object; direct: object },
) {
  const { usb = [], lpt = [], printers = [] } = census;
  // The verdict is made from the whole census, before the lists are cut, so it can concern a
  // printer that the event leaves out.
  const verdict = printerVerdict(census, selected);
  const details = {
    ...till,
    ok: true,
    verdict: verdict.code,
    verdict_text: truncate(verdict.text, 200),
    selected: truncate(selected, 60),
    default: truncate(census.default, 60),
    ...printing.mode,
    usb_ports: usb.map(({ port }) => port).join(','),
    usb_ids: truncate(usb.map((device) => `${device.port || '?'}=${usbIdsOf(device) || '?'}`).join(','), 200),
    devs: [
      ...usb.map(usbEntry),
      ...lpt.map(({ port = '', pnp }) => ({ bus: 'lpt', port, pnp: truncate(pnp, 48) })),
    ].slice(0, 6),
    ...printing.direct,
    helper_v: census.v ?? '',
    // Virtual printers, which print to a file, come last. So they are left out first.
    printers: printers
      .toSorted((one, other) => Number(Boolean(one.virtual)) - Number(Boolean(other.virtual)))
      .slice(0, MAX_PRINTERS)
      .map((printer) =>
        printerEntry(
          printer,
          usb.find(({ port }) => port?.toLowerCase() === printer.port?.toLowerCase()),
        ),
      ),
  };
  // Takes printers from the end, where the virtual ones are, and measures the whole event again
  // after each. With 40 virtual printers and a real one, 15 remain after the first cap, the real
  // one in front, and this loop drops virtual ones until the text fits. One printer stays even if
  // the text is still too long.
  while (details.printers.length > 1 && JSON.stringify(details).length > MAX_CHARACTERS)
    details.printers.pop();
  return details;
}

/** The ids of the vendor and the product: "0416:5011". */
function usbIdsOf(device?: UsbPort): string {
  // Windows may write the ids in either case: `vid_04b8&pid_0e15` becomes `04B8:0E15`. Without a
  // device or a match the result is empty, which `usb_ids` shows as `?`.
  const found = /VID_([\da-f]{4})&PID_([\da-f]{4})/i.exec(device?.hwid ?? '');
  return found ? `${found[1]}:${found[2]}`.toUpperCase() : '';
}

/**
 * The trim covers a missing maker or model: with only `T-20` known, the result has no leading
 * space.
 */
const modelName = (device?: UsbPort) => truncate(`${device?.mfg ?? ''} ${device?.mdl ?? ''}`.trim(), 48);

function usbEntry(device: UsbPort) {
  const { port = '', pnp, cmd, asked = 0 } = device;
  return {
    bus: 'usb',
    port,
    vid: usbIdsOf(device),
    pnp: truncate(pnp, 48),
    m: modelName(device),
    cmd: truncate(cmd, 40),
    asked,
  };
}

/**
 * `device` is the USB port with the same name as the printer's port. If there is none, `vid` is
 * empty, and `m`, `cmd` and `pnp` drop out of the JSON. `usb` stays null when the host couldn't
 * tell, which differs from 0 for an absent device.
 */
function printerEntry(printer: CensusPrinter, device?: UsbPort) {
  // Only the first three jobs are described; `jobs` still gives the full number.
  const jobs = (printer.job_list ?? []).slice(0, 3);
  return {
    n: truncate(printer.name, 40),
    port: truncate(printer.port, 20),
    drv: truncate(printer.driver, 40),
    vid: usbIdsOf(device),
    def: printer.default ? 1 : 0,
    virt: printer.virtual ? 1 : 0,
    usb: printer.usb_present == null ? null : Number(printer.usb_present),
    off: printer.work_offline ? 1 : 0,
    st: (printer.status ?? []).join(','),
    jobs: printer.jobs ?? 0,
    old_s: printer.oldest_job_sec ?? 0,
    // An undefined field doesn't appear in the JSON.
    jl:
      printer.jobs > 0
        ? jobs.map(({ doc, status = [], age_sec = 0 }) => ({
            doc: truncate(doc, 30),
            st: status.join(','),
            age: age_sec,
          }))
        : undefined,
    m: modelName(device) || undefined,
    cmd: truncate(device?.cmd, 40) || undefined,
    pnp: truncate(device?.pnp, 48) || undefined,
  };
}
