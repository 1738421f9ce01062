/*
 * Lists the keyboards that the host reports and marks those that are probably the scanner. Each
 * outcome, whether progress, failure or an empty list, replaces the list's whole content. The mark
 * is a guess from the vendor and the number of USB devices, so the note goes under every filled
 * list.
 */
import type { InputDevice } from '../../../../devices/scanner/records.ts';
import { errorText } from '../../../../records/result.ts';
import { byId, makeElement } from '../../../lib/elements.ts';
import { scannerBridge } from './state.ts';

const KEYBOARDS_NOTE =
  'Сканер в клавиатурном режиме виден здесь как ещё одна клавиатура (USB · VID/PID). Это доказывает, что он воткнут, но не доказывает, что его нажатия доходят до кассы — связать конкретный скан с устройством Windows не даёт никому.';

export async function showScannerDevices(): Promise<void> {
  const list = byId('shwDevices');
  const showText = (text: string) => list.replaceChildren(makeElement('p', {}, text));
  const host = scannerBridge();
  if (!host) return showText('Доступно только в кассовом приложении');
  showText('⏳ Спрашиваю Windows...');
  // A rejected request takes the shape of a refused one, so one check handles both.
  const answer = await host.listDevices().catch((error) => ({ ok: false as const, error: errorText(error) }));
  if (!answer?.ok) return showText(answer?.error || 'Не удалось получить список');
  if (answer.devices.length === 0) return showText('Клавиатур не найдено');
  // One USB keyboard beside a built-in one is marked. With two, neither is marked unless it has a
  // `vendor`.
  const hasOneUsb = answer.devices.filter(({ usb }) => usb).length === 1;
  const rows = answer.devices.map((device) => deviceRow(device, hasOneUsb));
  list.replaceChildren(...rows, makeElement('p', { className: 'device-note' }, KEYBOARDS_NOTE));
}

function deviceRow({ name, vendor, usb, vid, pid }: InputDevice, hasOneUsb: boolean): HTMLElement {
  const guess = vendor || (usb && hasOneUsb) ? [' ', makeElement('b', {}, '— похоже, это сканер')] : [];
  const tag = [vendor, usb ? `USB · VID_${vid} PID_${pid}` : 'встроенная / PS-2'].filter(Boolean).join(' · ');
  return makeElement('p', {}, name, ...guess, makeElement('span', { className: 'shw-tag' }, tag));
}
