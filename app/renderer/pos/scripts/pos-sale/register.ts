/** The register that a sale is booked to. */
import { pause } from '../../../lib/pause.ts';
import { currentCashier } from '../../lib/context.ts';

/** In milliseconds. A sale waits no longer than this for the host to name the register. */
const REGISTER_WAIT_MS = 300;

let _deviceRegisterId: number | null = null;

_loadDeviceRegisterId();

async function _loadDeviceRegisterId(): Promise<void> {
  try {
    const config = await window.DesktopBridge?.getConfig?.();
    if (Number(config?.cash_register_id) > 0) _deviceRegisterId = Number(config?.cash_register_id);
  } catch (error) {
    console.warn('[sale] the register is not known:', error);
  }
}

/** The register that gets the money. If it is 0, the server takes the register of the cashier's shift. */
export function _saleRegisterId(): number {
  const fromDocument = typeof POS_REGISTER_ID === 'undefined' ? 0 : POS_REGISTER_ID;
  const known = [currentShift?.register_id, _deviceRegisterId, fromDocument, currentCashier()?.register_id];
  return known.map(Number).find((id) => id > 0) ?? 0;
}

/** Like `_saleRegisterId`, but right after the page's start it first reads the register from the host. */
export async function _saleRegisterIdForLocal(): Promise<number> {
  if (!(Number(currentShift?.register_id) > 0) && !_deviceRegisterId) {
    await Promise.race([_loadDeviceRegisterId(), pause(REGISTER_WAIT_MS)]);
  }
  return _saleRegisterId();
}
