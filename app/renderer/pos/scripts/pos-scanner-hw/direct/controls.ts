/**
 * The controls of the direct mode, in which the scanner sends its codes through a serial port: the mode, the
 * port and the speed.
 */
import { isSamePort, type PortEntry } from '../../../../../devices/records.ts';
import { DEFAULT_BAUD, KNOWN_BAUDS, type ScannerChoice } from '../../../../../devices/scanner/records.ts';
import { byId } from '../../../../lib/elements.ts';
import { setShown } from '../../../lib/dom.ts';
import { showStateLine, type Tone } from '../../../lib/state-line.ts';
import { type ScannerBridge, scannerSettings } from '../state.ts';

const selectField = (id: 'shwPort' | 'shwBaud') => byId<HTMLSelectElement>(id);

/**
 * Each call replaces the previous text, so the last message of an operation is the one that stays.
 * Scrolling to `nearest` does nothing when the line is already visible.
 */
export function showSerialStatus(text: string, tone?: Tone): void {
  showStateLine('shwSerialStatus', text, tone);
  byId('shwSerialStatus').scrollIntoView({ block: 'nearest' });
}

/**
 * The controls hold the choice until a save succeeds, so this can differ from `scannerSettings`.
 * `||` replaces an unreadable speed, which parses to NaN, with `DEFAULT_BAUD`.
 */
export function chosenSettings(): ScannerChoice {
  return {
    mode: byId<HTMLInputElement>('shwModeSerial').checked ? 'serial' : 'trap',
    port: selectField('shwPort').value,
    baud: Number.parseInt(selectField('shwBaud').value, 10) || DEFAULT_BAUD,
  };
}

/**
 * A change made by code fires no change event, so callers such as `cancelScannerDirectMode` rely
 * on the call to `renderMode` here.
 */
export function selectMode(mode: ScannerChoice['mode']): void {
  byId<HTMLInputElement>(mode === 'serial' ? 'shwModeSerial' : 'shwModeTrap').checked = true;
  renderMode();
}

/**
 * Describes what is selected, which may not be saved yet. The port's block and the button back are
 * visible only in the direct mode.
 */
export function renderMode(): void {
  const { mode, port, baud } = chosenSettings();
  for (const id of ['shwSerialBlock', 'shwBackBtn']) setShown(id, mode === 'serial');
  if (mode === 'serial') {
    const text = `Сейчас: прямой режим — ${port || '?'}, ${baud}. Клавиатурный ввод остаётся запасным путём.`;
    showStateLine('shwModeNow', text, 'prompt');
  } else {
    showStateLine(
      'shwModeNow',
      'Сейчас: обычный режим — сканер печатает прямо в поле поиска. Настраивать нечего.',
      'success',
    );
  }
}

/** Shows the settings that the page has in `scannerSettings`. */
export async function fillControls(host: ScannerBridge, mode = scannerSettings.mode): Promise<void> {
  // If the host cannot list its ports, the result is an empty list and not an error, so the speed
  // and the mode still get their values.
  const ports = (await host.listPorts().catch(() => undefined))?.ports ?? [];
  const { port, baud, bauds } = scannerSettings;
  // The last argument of `Option` selects the entry. Paths are compared with `isSamePort`, here
  // and in the check for a missing port, so both agree on what counts as the saved port.
  const options = ports.map(
    (entry) => new Option(portLabel(entry), entry.path, false, isSamePort(entry.path, port)),
  );
  if (ports.length === 0) options.push(new Option('COM-портов не найдено', ''));
  else if (port && !ports.some(({ path }) => isSamePort(path, port))) {
    // Without this entry the browser would select the first port found, and the next save would
    // silently replace the saved one.
    options.unshift(new Option(`${port} (сейчас недоступен)`, port, false, true));
  }
  selectField('shwPort').replaceChildren(...options);
  // The host's list of speeds is used unless it is absent or empty.
  selectField('shwBaud').replaceChildren(
    ...(bauds?.length ? bauds : KNOWN_BAUDS).map(
      (own) => new Option(own === DEFAULT_BAUD ? `${own} (обычно)` : `${own}`, `${own}`, false, own === baud),
    ),
  );
  // The lists must be filled first, because the text of the mode quotes the port and the speed
  // selected in them.
  selectMode(mode);
}

function portLabel({ path, friendlyName, manufacturer, vendorId, productId }: PortEntry): string {
  const name = (friendlyName || manufacturer || '').replace(/\(COM\d+\)\s*$/i, '').trim();
  // The ids appear only as a pair, and `filter` drops missing parts. A port with neither a name
  // nor ids is shown by its path alone.
  const details = [name, vendorId && productId && `VID_${vendorId} PID_${productId}`].filter(Boolean);
  return details.length > 0 ? `${path} — ${details.join(' · ')}` : path;
}

export async function loadControls(host: ScannerBridge): Promise<void> {
  // The settings must arrive before `fillControls` runs, because its default mode is read from
  // them at the call. If the request fails, the page keeps the values it had.
  Object.assign(scannerSettings, await host.getConfig().catch(() => undefined));
  await fillControls(host);
  if (scannerSettings.mode === 'serial') await showPortState(host);
}

/**
 * The checks run from cause to effect: without the driver no port can open, so that message comes
 * before the port's own state or error.
 */
export async function showPortState(host: ScannerBridge): Promise<void> {
  const status = await host.status().catch(() => undefined);
  if (!status) return;
  if (!status.serial_driver_loaded) {
    showSerialStatus(
      '⚠ Драйвер serialport не собран под эту сборку кассы — прямой режим недоступен, сканер работает как клавиатура.',
      'error',
    );
  } else if (status.is_open) {
    showSerialStatus(
      `✓ Порт ${status.port} открыт на ${status.baud}, принято кодов: ${status.stats?.codes ?? 0}`,
      'success',
    );
  } else if (status.last_error) showSerialStatus(`⚠ ${status.last_error}`, 'error');
}

/** In the direct mode the cashier must see the port's state, and the button back to the normal mode. */
export function revealDirectMode(): void {
  const disclosure = document.querySelector<HTMLDetailsElement>('.shw-advanced');
  if (!disclosure || scannerSettings.mode !== 'serial') return;
  disclosure.open = true;
  disclosure.scrollIntoView({ block: 'end' });
}
