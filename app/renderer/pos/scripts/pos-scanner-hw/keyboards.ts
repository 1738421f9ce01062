import type { InputDevice } from '../../../../devices/scanner/records.ts';
import { errorText } from '../../../../records/result.ts';
import { byId, make } from '../../../lib/elements.ts';
import { scanner } from './state.ts';

const NOTE =
  'Сканер в клавиатурном режиме виден здесь как ещё одна клавиатура (USB · VID/PID). Это доказывает, что он воткнут, но не доказывает, что его нажатия доходят до кассы — связать конкретный скан с устройством Windows не даёт никому.';

export async function showScannerDevices(): Promise<void> {
  const list = byId('shwDevices');
  const say = (text: string) => list.replaceChildren(make('p', {}, text));
  const host = scanner();
  if (!host) return say('Доступно только в кассовом приложении');
  say('⏳ Спрашиваю Windows...');
  const answer = await host.listDevices().catch((error) => ({ ok: false as const, error: errorText(error) }));
  if (!answer?.ok) return say(answer?.error || 'Не удалось получить список');
  if (answer.devices.length === 0) return say('Клавиатур не найдено');
  const hasOneUsb = answer.devices.filter(({ usb }) => usb).length === 1;
  const rows = answer.devices.map((device) => row(device, hasOneUsb));
  list.replaceChildren(...rows, make('p', { className: 'device-note' }, NOTE));
}

function row({ name, vendor, usb, vid, pid }: InputDevice, hasOneUsb: boolean): HTMLElement {
  const guess = vendor || (usb && hasOneUsb) ? [' ', make('b', {}, '— похоже, это сканер')] : [];
  const tag = [vendor, usb ? `USB · VID_${vid} PID_${pid}` : 'встроенная / PS-2'].filter(Boolean).join(' · ');
  return make('p', {}, name, ...guess, make('span', { className: 'shw-tag' }, tag));
}
