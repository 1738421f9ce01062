/** The right column of the printer's window. Every change in it is saved at once. */
import { escposGuessCodepage, escposLooksNotReceipt } from '../../../../../printing/escpos/models.ts';
import type { EscposSettings } from '../../../../../printing/escpos/records.ts';
import { find, setShown, setText } from '../../../lib/dom.ts';
import { posFlag } from '../../pos-core/index.ts';
import { chosenMode, control, directField } from '../window/controls.ts';
import { _escposModalOpts } from '../window/test-print.ts';
import { escposCodepageFor, escposLoadSettings, escposSavedCodepage, escposSupported } from './copy.ts';
import { escposSaveSettings } from './sync.ts';

/**
 * `initEscposUI` may run again, but a second set of listeners would save each change twice.
 */
let isBound = false;
/** Somebody has chosen a mode on this page; until then the list may show an old one. */
let isModeTouched = false;

const modeList = () => find<HTMLSelectElement>('escposMode')!;
const driverEntry = () => modeList().querySelector<HTMLOptionElement>('[value="0"]')!;
/**
 * The printer picked in the window comes before the saved one, even if that choice has not been
 * saved yet.
 */
const currentPrinter = () => control('printerSelect').value || printerSettings.printer_name || '';

/**
 * An empty or non-numeric value becomes 0 or NaN and falls through to the next source, with 58 as
 * the last.
 */
export const shownWidth = () =>
  Number(control('paperWidthSelect').value) || Number(printerSettings.paper_width) || 58;

export const escposSetStatus = (text: string) => setText('escposStatusText', text);

/**
 * Setting `value` from code fires no change event, so filling the fields doesn't save them.
 */
function fill(values: Record<string, string | number>): void {
  for (const [id, value] of Object.entries(values)) find<HTMLInputElement>(id)!.value = String(value);
}

export function initEscposUI(): void {
  setShown('escposBlock', escposSupported());
  if (!escposSupported()) return;
  const settings = escposLoadSettings();
  const printer = currentPrinter();
  const guess = escposGuessCodepage(printer);
  const table = escposCodepageFor(settings, printer);
  // The till was switched to raster automatically, but the flag for that is now off. The list then
  // shows the driver although `raster` is still true in the settings.
  const isSentBack = settings.autoRaster && !posFlag('auto_raster');
  // Raster wins over direct printing: if both `raster` and `enabled` are true, the list shows "2".
  const mode = isSentBack ? '0' : settings.raster === true ? '2' : settings.enabled === true ? '1' : '0';
  fill({
    escposMode: mode,
    escposEncoding: settings.encoding || guess.encoding,
    escposTransport: settings.transport || 'spooler',
    escposCodepage: table ?? guess.codepage,
    escposFont: settings.font || 0,
    escposCut: settings.cut === false ? 0 : 1,
    escposDrawer: settings.drawer === true ? 1 : 0,
    escposHost: settings.host || '',
    escposPort: settings.port || 9100,
    escposPath: settings.path || '',
    escposBaud: settings.baudRate || 9600,
  });
  // The way "file" has no entry, and an empty list would not say what a save makes of it.
  if (!directField('escposTransport')) fill({ escposTransport: 'spooler' });
  // Must follow the filling, because the rows for network and serial settings depend on the
  // transport now shown.
  escposOnTransportChange();
  bind();
  // The driver can be picked if it is the current mode or if the printer's name doesn't look like
  // a receipt printer. `escposUseDriver` can bring the entry back.
  driverEntry().hidden = mode !== '0' && !escposLooksNotReceipt(printer);
  // The guess is passed on only if no table is saved and the model was recognised, so the text
  // never credits the model with a saved table.
  escposSetStatus(modeText(mode, settings, table === undefined && guess.model ? guess : undefined));
}

function modeText(
  mode: string,
  settings: EscposSettings,
  guess?: { codepage: number; model: string },
): string {
  if (mode === '2') {
    const how = settings.autoRaster ? ' (касса переведена автоматически)' : '';
    return `Чеки печатаются чёткой печатью${how}: касса рисует их по точкам и шлёт мимо драйвера`;
  }
  if (settings.enabled !== true) {
    return 'Сейчас чек рисуется картинкой и печатается через драйвер · прямая печать даёт шрифт принтера, но сначала проверьте её пробным листом';
  }
  if (guess) return `Чеки печатаются напрямую · таблица ${guess.codepage} подобрана по модели ${guess.model}`;
  return 'Чеки печатаются напрямую — настройки драйвера не применяются';
}

function bind(): void {
  if (isBound) return;
  isBound = true;
  modeList().addEventListener('change', () => {
    isModeTouched = true;
  });
  // One listener serves all fields, since change events bubble up to the block. The list's own
  // listener runs earlier, so `isModeTouched` is already true when `escposCollect` reads it.
  find('escposBlock')!.addEventListener('change', ({ target }) => {
    const saved = escposCollect();
    // The line must not go on naming the mode that has just been left.
    if (target === modeList()) escposSetStatus(modeText(chosenMode(), saved));
  });
  control('printerSelect').addEventListener('change', () => {
    // A failure while choosing the table is only logged, so it doesn't escape from the listener.
    try {
      takeTableOfPrinter();
    } catch (error) {
      console.warn('Подбор кодовой таблицы:', error);
    }
  });
}

function takeTableOfPrinter(): void {
  const printer = control('printerSelect').value;
  const own = escposSavedCodepage(escposLoadSettings(), printer);
  const { codepage, encoding, model } = escposGuessCodepage(printer);
  // Compared with undefined, because table 0 is a valid saved choice.
  const guessed = own === undefined;
  fill(guessed ? { escposCodepage: codepage, escposEncoding: encoding } : { escposCodepage: own });
  // `fill` triggers no save, so it is done here. The flag keeps a mere guess from later passing
  // for the table chosen for this printer.
  escposCollect({ guessed });
  const why = !guessed
    ? 'выбрана для этого принтера'
    : model
      ? `по модели ${model}`
      : 'проверьте пробным листом';
  escposSetStatus(`Кодовая таблица ${own ?? codepage} — ${why}`);
}

export function escposOnTransportChange(): void {
  setShown('escposTcpRow', directField('escposTransport') === 'tcp');
  setShown('escposSerialRow', directField('escposTransport') === 'serial');
}

/** Saves what the window shows. A table's number that was only `guessed` is not filed under the printer. */
export function escposCollect({ guessed = false } = {}): EscposSettings {
  // Read before saving, as the tables of other printers and the automatic switch are carried over
  // from it.
  const before = escposLoadSettings();
  const shown = _escposModalOpts(currentPrinter(), shownWidth());
  const mode = chosenMode();
  const automatic = before.raster === true && before.autoRaster;
  // Example: raster was switched on automatically and the list shows "0". If the cashier changes
  // only the cut, `isModeTouched` is false and raster stays on. Once somebody has used the mode
  // list, "0" really turns it off.
  const raster = mode === '2' || Boolean(automatic && mode === '0' && !isModeTouched);
  // `shown` is spread first, so the fields after it take precedence.
  const settings: EscposSettings = {
    ...shown,
    enabled: mode === '1',
    raster,
    modeChosen: true,
    autoRasterDone: 1,
    codepages: { ...before.codepages, ...(!guessed && { [shown.printerName]: shown.codepage }) },
    // With it the server can still send this till back to the driver.
    ...(raster && automatic && { autoRaster: automatic }),
  };
  escposSaveSettings(settings);
  return settings;
}

export function escposUseDriver(): void {
  driverEntry().hidden = false;
  modeList().value = '0';
  // Changing `value` alone notifies nobody. The event runs both listeners at once: the mode counts
  // as touched and the settings are saved. It must bubble to reach the block.
  modeList().dispatchEvent(new Event('change', { bubbles: true }));
  // Set last, because the block's listener has just written its own text there.
  escposSetStatus(
    'Выбрана печать через драйвер Windows — проверьте кнопкой «Тест печати» и нажмите «Сохранить»',
  );
}
