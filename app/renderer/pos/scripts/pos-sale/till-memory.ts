/** What a sale kept on this computer needs of it: its register, and the receipt numbers that are taken. */
import { pause } from '../../../lib/page.ts';
import { cashier } from '../../lib/page.ts';
import { localReceiptNumber } from './operation.ts';

/** A sale never waits longer for this computer's answers. */
const WAIT_MS = 300;
/** The first look into the sales history; a busy day takes another. */
const LATEST_SALES = 200;

let _deviceRegisterId: number | null = null;
const takenNumbers = new Set<string>();

_loadDeviceRegisterId();
const numbersRead = readTakenNumbers();

async function _loadDeviceRegisterId(): Promise<void> {
  try {
    const config = await window.DesktopBridge?.getConfig?.();
    if (Number(config?.cash_register_id) > 0) _deviceRegisterId = Number(config?.cash_register_id);
  } catch (error) {
    console.warn('[sale] the register is not known:', error);
  }
}

/** The register that gets the money. 0 when none is known: the server then goes by the cashier's shift. */
export function _saleRegisterId(): number {
  const fromDocument = typeof POS_REGISTER_ID === 'undefined' ? 0 : POS_REGISTER_ID;
  const known = [currentShift?.register_id, _deviceRegisterId, fromDocument, cashier()?.register_id];
  return known.map(Number).find((id) => id > 0) ?? 0;
}

/** The same, but right after the page's start it may have to be read first. */
export async function _saleRegisterIdForLocal(): Promise<number> {
  if (!(Number(currentShift?.register_id) > 0) && !_deviceRegisterId) {
    await Promise.race([_loadDeviceRegisterId(), pause(WAIT_MS)]);
  }
  return _saleRegisterId();
}

export async function newLocalReceiptNumber(): Promise<string> {
  await Promise.race([numbersRead, pause(WAIT_MS)]);
  const number = localReceiptNumber(new Date(), takenNumbers);
  takenNumbers.add(number);
  return number;
}

/** Today's earlier sales were made on another page, or before a restart. The numbers begin with the day. */
async function readTakenNumbers(): Promise<void> {
  const today = new Date().toISOString().slice(0, 10);
  try {
    for (let limit = LATEST_SALES; ; limit *= 4) {
      const sales = (await window.DesktopBridge?.getOfflineSalesHistory?.(limit))?.sales ?? [];
      for (const { receipt_number } of sales) takenNumbers.add(String(receipt_number));
      if (sales.length < limit || sales.at(-1)!.created_at < today) return;
    }
  } catch (error) {
    console.warn('[sale] earlier receipt numbers are not known:', error);
  }
}
