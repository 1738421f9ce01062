import { DEFAULT_DISPLAY_PORT, type DisplayConfig } from '../../../../devices/display/records.ts';
import type { PortEntry } from '../../../../devices/records.ts';
import { byId } from '../../../lib/elements.ts';
import { setShown, setText } from '../../lib/dom.ts';
import { showStateLine, type Tone } from '../../lib/state-line.ts';

/** Only one task may use the serial port at a time, because two tasks would close each other's port. */
export const portWork = { isBusy: false, isSearching: false };

const enabledSwitch = () => byId<HTMLInputElement>('cdSettingsEnabled');
const portList = () => byId<HTMLSelectElement>('cdSettingsPort');

export const showStatus = (text: string, tone?: Tone) => showStateLine('cdSettingsStatus', text, tone);

export function chosenSettings(): DisplayConfig {
  return { enabled: enabledSwitch().checked, port: portList().value || DEFAULT_DISPLAY_PORT };
}

export function updateControlsVisibility(): void {
  setShown('cdSettingsControls', enabledSwitch().checked);
}

export function fillSettings({ enabled, port }: Partial<DisplayConfig>, ports: PortEntry[]): void {
  const current = port || DEFAULT_DISPLAY_PORT;
  const labels = new Map(ports.map((entry) => [entry.path, portLabel(entry)]));
  if (ports.length === 0) for (const path of ['COM1', 'COM2', 'COM3', 'COM4']) labels.set(path, path);
  if (!labels.has(current)) labels.set(current, ports.length > 0 ? `${current} (нет в системе)` : current);
  const paths = [...labels.keys()].sort((a, b) => a.localeCompare(b, 'en', { numeric: true }));
  portList().replaceChildren(
    ...paths.map((path) => new Option(labels.get(path), path, false, path === current)),
  );
  enabledSwitch().checked = Boolean(enabled);
  updateControlsVisibility();
}

function portLabel({ path, vendorId, manufacturer }: PortEntry): string {
  if (!vendorId) return `${path} — встроенный`;
  return `${path} — USB${manufacturer ? ` (${manufacturer.slice(0, 30)})` : ''}`;
}

/**
 * Shows the progress of the search for the port. An empty text ends it. During the search the other controls
 * are disabled: the switch for the whole display would hide the search's question, and a newly chosen port
 * would not be saved.
 */
export function updatePortSearch(text = '', asks = false): void {
  setShown('cdProbeBox', text !== '');
  setText('cdProbeText', text);
  setShown('cdProbeAsk', asks);
  for (const id of ['cdProbeBtn', 'cdSettingsEnabled', 'cdSettingsPort', 'cdTestBtn', 'cdClearBtn']) {
    byId<HTMLButtonElement>(id).disabled = text !== '';
  }
}
