/** The controls of the direct mode: keyboard or cable, which port, how fast. */
import { isSamePort, type PortEntry } from '../../../../../devices/records.ts';
import { DEFAULT_BAUD, KNOWN_BAUDS, type ScannerChoice } from '../../../../../devices/scanner/records.ts';
import { byId } from '../../../../lib/elements.ts';
import { setShown } from '../../../lib/dom.ts';
import { setState, type Tone } from '../../../lib/state-line.ts';
import { type Scanner, settings } from '../state.ts';

/**
 * The type parameter of `byId` is not checked at run time. The two allowed ids keep this helper to
 * the dropdown lists.
 */
const list = (id: 'shwPort' | 'shwBaud') => byId<HTMLSelectElement>(id);

/**
 * With `nearest`, the page scrolls just far enough to reveal the line, and stays still if the line
 * is already in view.
 */
export function say(text: string, tone?: Tone): void {
  setState('shwSerialStatus', text, tone);
  byId('shwSerialStatus').scrollIntoView({ block: 'nearest' });
}

/**
 * Reads the controls, not `settings`, so the result includes changes that are not saved yet. An
 * empty speed field parses to NaN, which `||` turns into `DEFAULT_BAUD`.
 */
export function chosen(): ScannerChoice {
  return {
    mode: byId<HTMLInputElement>('shwModeSerial').checked ? 'serial' : 'trap',
    port: list('shwPort').value,
    baud: Number.parseInt(list('shwBaud').value, 10) || DEFAULT_BAUD,
  };
}

/**
 * Setting `checked` from code fires no change event, so the block has to be rendered here.
 */
export function choose(mode: ScannerChoice['mode']): void {
  byId<HTMLInputElement>(mode === 'serial' ? 'shwModeSerial' : 'shwModeTrap').checked = true;
  renderBlock();
}

export function renderBlock(): void {
  const { mode, port, baud } = chosen();
  for (const id of ['shwSerialBlock', 'shwBackBtn']) setShown(id, mode === 'serial');
  if (mode === 'serial') {
    const text = `Сейчас: прямой режим — ${port || '?'}, ${baud}. Клавиатурный ввод остаётся запасным путём.`;
    setState('shwModeNow', text, 'prompt');
  } else {
    setState(
      'shwModeNow',
      'Сейчас: обычный режим — сканер печатает прямо в поле поиска. Настраивать нечего.',
      'success',
    );
  }
}

/** Shows the page's copy of the settings. */
export async function fillBlock(host: Scanner, mode = settings.mode): Promise<void> {
  // A failed request counts as an empty list, so the controls are still filled.
  const ports = (await host.listPorts().catch(() => undefined))?.ports ?? [];
  const { port, baud, bauds } = settings;
  const options = ports.map(
    (entry) => new Option(labelOf(entry), entry.path, false, isSamePort(entry.path, port)),
  );
  // The empty value makes `chosen().port` empty, and a save or a probe then asks for a port first.
  if (ports.length === 0) options.push(new Option('COM-портов не найдено', ''));
  else if (port && !ports.some(({ path }) => isSamePort(path, port))) {
    // Keeps an unplugged port selected. With COM5 saved and only COM3 present, the list would
    // otherwise fall to COM3, and the next save would store that.
    options.unshift(new Option(`${port} (сейчас недоступен)`, port, false, true));
  }
  list('shwPort').replaceChildren(...options);
  list('shwBaud').replaceChildren(
    ...(bauds?.length ? bauds : KNOWN_BAUDS).map(
      (own) => new Option(own === DEFAULT_BAUD ? `${own} (обычно)` : `${own}`, `${own}`, false, own === baud),
    ),
  );
  // Comes last, because `renderBlock` reads the port and the speed back from the lists.
  choose(mode);
}

function labelOf({ path, friendlyName, manufacturer, vendorId, productId }: PortEntry): string {
  // The path already shows the port's name, so "USB Serial (COM3)" on COM3 becomes "COM3 — USB
  // Serial".
  const name = (friendlyName || manufacturer || '').replace(/\(COM\d+\)\s*$/i, '').trim();
  const about = [name, vendorId && productId && `VID_${vendorId} PID_${productId}`].filter(Boolean);
  return about.length > 0 ? `${path} — ${about.join(' · ')}` : path;
}

export async function prepareBlock(host: Scanner): Promise<void> {
  // A failed request gives undefined, which `Object.assign` ignores, so the earlier settings stay.
  // This must precede `fillBlock`, which reads `settings`, also for its default mode.
  Object.assign(settings, await host.getConfig().catch(() => undefined));
  await fillBlock(host);
  if (settings.mode === 'serial') await showPortState(host);
}

/**
 * If the host does not answer, or the port is closed without an error, the status line keeps its
 * earlier text.
 */
export async function showPortState(host: Scanner): Promise<void> {
  const status = await host.status().catch(() => undefined);
  if (!status) return;
  if (!status.serial_driver_loaded) {
    say(
      '⚠ Драйвер serialport не собран под эту сборку кассы — прямой режим недоступен, сканер работает как клавиатура.',
      'error',
    );
  } else if (status.is_open) {
    say(
      `✓ Порт ${status.port} открыт на ${status.baud}, принято кодов: ${status.stats?.codes ?? 0}`,
      'success',
    );
  } else if (status.last_error) say(`⚠ ${status.last_error}`, 'error');
}

/** Who works over the cable must see how it is doing, and the way back. */
export function revealDirectMode(): void {
  const disclosure = document.querySelector<HTMLDetailsElement>('.shw-advanced');
  if (!disclosure || settings.mode !== 'serial') return;
  disclosure.open = true;
  disclosure.scrollIntoView({ block: 'end' });
}
