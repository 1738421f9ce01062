/** The right column of the printer's window. Every change in it is saved immediately. */
import { escposGuessCodepage, escposLooksNotReceipt } from '../../../../../printing/escpos/printer-models.ts';
import type { EscposSettings } from '../../../../../printing/escpos/records.ts';
import { findById, setShown, setText } from '../../../lib/dom.ts';
import { posFlag } from '../../pos-core/index.ts';
import { chosenPrintMode, directFieldText, findControl } from '../window/controls.ts';
import { _escposModalOpts } from '../window/test-print.ts';
import { escposCodepageFor, escposLoadSettings, escposSavedCodepage, escposSupported } from './copy.ts';
import { escposSaveSettings } from './sync-settings.ts';

/**
 * initEscposUI can run repeatedly on one page. A second set of listeners would save each change
 * twice.
 */
let hasListeners = false;
/**
 * True after somebody has chosen a print mode on this page. Before that, the list may show the driver only
 * because the server has switched off the direct printing of pictures.
 */
let isModeChosenHere = false;

const modeSelect = () => findById<HTMLSelectElement>('escposMode')!;
const driverOption = () => modeSelect().querySelector<HTMLOptionElement>('[value="0"]')!;
/**
 * An empty list falls back to the printer in the stored page settings, and the result may still be
 * an empty string.
 */
const currentPrinterName = () => findControl('printerSelect').value || printerSettings.printer_name || '';

/**
 * An empty or unreadable value gives 0 or NaN and passes on to the next source, so the result is
 * never 0. The last resort is 58.
 */
export const shownPaperWidth = () =>
  Number(findControl('paperWidthSelect').value) || Number(printerSettings.paper_width) || 58;

export const escposSetStatus = (text: string) => setText('escposStatusText', text);

/**
 * Each id must exist in the window, or the assertion fails at run time. Assigning a value fires no
 * change event, so filling the form doesn't save it.
 */
function fillFields(values: Record<string, string | number>): void {
  for (const [id, value] of Object.entries(values)) findById<HTMLInputElement>(id)!.value = String(value);
}

export function initEscposUI(): void {
  setShown('escposBlock', escposSupported());
  if (!escposSupported()) return;
  const settings = escposLoadSettings();
  const printer = currentPrinterName();
  const guessedTable = escposGuessCodepage(printer);
  const savedTable = escposCodepageFor(settings, printer);
  // The till was moved to raster printing automatically and the flag is now off. The list then
  // shows the driver, while the stored `raster` stays as it is.
  const isSwitchedBackToDriver = settings.autoRaster && !posFlag('auto_raster');
  // `raster` is tested before `enabled`, so it wins if both are set.
  const mode = isSwitchedBackToDriver
    ? '0'
    : settings.raster === true
      ? '2'
      : settings.enabled === true
        ? '1'
        : '0';
  // Table 0 is a valid choice, so the saved table is joined with `??`, not `||`. Cutting is on
  // unless it was saved as false, and the drawer is off unless it was saved as true.
  fillFields({
    escposMode: mode,
    escposEncoding: settings.encoding || guessedTable.encoding,
    escposTransport: settings.transport || 'spooler',
    escposCodepage: savedTable ?? guessedTable.codepage,
    escposFont: settings.font || 0,
    escposCut: settings.cut === false ? 0 : 1,
    escposDrawer: settings.drawer === true ? 1 : 0,
    escposHost: settings.host || '',
    escposPort: settings.port || 9100,
    escposPath: settings.path || '',
    escposBaud: settings.baudRate || 9600,
  });
  // The list has no entry for "file". Show "spooler" instead of an empty list, because saving stores
  // "spooler".
  if (!directFieldText('escposTransport')) fillFields({ escposTransport: 'spooler' });
  // Must follow the filling above, because it reads the transport field to decide which rows to
  // show.
  escposOnTransportChange();
  addListeners();
  // Hides the driver while a direct mode is shown, unless the printer's name suggests that it
  // isn't a receipt printer. escposUseDriver shows the option again.
  driverOption().hidden = mode !== '0' && !escposLooksNotReceipt(printer);
  escposSetStatus(
    modeText(mode, settings, savedTable === undefined && guessedTable.model ? guessedTable : undefined),
  );
}

function modeText(
  mode: string,
  settings: EscposSettings,
  guessedTable?: { codepage: number; model: string },
): string {
  if (mode === '2') {
    const how = settings.autoRaster ? ' (касса переведена автоматически)' : '';
    return `Чеки печатаются чёткой печатью${how}: касса рисует их по точкам и шлёт мимо драйвера`;
  }
  if (settings.enabled !== true) {
    return 'Сейчас чек рисуется картинкой и печатается через драйвер · прямая печать даёт шрифт принтера, но сначала проверьте её пробным листом';
  }
  if (guessedTable)
    return `Чеки печатаются напрямую · таблица ${guessedTable.codepage} подобрана по модели ${guessedTable.model}`;
  return 'Чеки печатаются напрямую — настройки драйвера не применяются';
}

function addListeners(): void {
  if (hasListeners) return;
  hasListeners = true;
  // This listener sits on the list itself, so it runs before the one on the block, which the event
  // reaches by bubbling. escposCollect therefore already sees the flag when it works out `raster`.
  modeSelect().addEventListener('change', () => {
    isModeChosenHere = true;
  });
  findById('escposBlock')!.addEventListener('change', ({ target }) => {
    const saved = escposCollect();
    // Otherwise the status would still name the old mode.
    if (target === modeSelect()) escposSetStatus(modeText(chosenPrintMode(), saved));
  });
  findControl('printerSelect').addEventListener('change', () => {
    try {
      applyCodeTableOfPrinter();
    } catch (error) {
      console.warn('Подбор кодовой таблицы:', error);
    }
  });
}

/**
 * Switches the form to the table of the newly selected printer. A saved table changes only the
 * table field; a guess also sets the encoding. The fields must be filled before escposCollect,
 * which reads them back.
 */
function applyCodeTableOfPrinter(): void {
  const printer = findControl('printerSelect').value;
  const savedTable = escposSavedCodepage(escposLoadSettings(), printer);
  const { codepage, encoding, model } = escposGuessCodepage(printer);
  const guessed = savedTable === undefined;
  fillFields(
    guessed ? { escposCodepage: codepage, escposEncoding: encoding } : { escposCodepage: savedTable },
  );
  escposCollect({ guessed });
  const why = !guessed
    ? 'выбрана для этого принтера'
    : model
      ? `по модели ${model}`
      : 'проверьте пробным листом';
  escposSetStatus(`Кодовая таблица ${savedTable ?? codepage} — ${why}`);
}

/**
 * A transport other than these two, such as the spooler, hides both rows.
 */
export function escposOnTransportChange(): void {
  setShown('escposTcpRow', directFieldText('escposTransport') === 'tcp');
  setShown('escposSerialRow', directFieldText('escposTransport') === 'serial');
}

/**
 * Reads the settings from the window, saves and returns them. A character table that was only `guessed` is not
 * saved for this printer.
 */
export function escposCollect({ guessed = false } = {}): EscposSettings {
  // Read before saving, because the tables of other printers and the automatic mark are carried
  // over from here.
  const savedSettings = escposLoadSettings();
  const shownOptions = _escposModalOpts(currentPrinterName(), shownPaperWidth());
  const mode = chosenPrintMode();
  const wasAutomatic = savedSettings.raster === true && savedSettings.autoRaster;
  // Suppose raster was set automatically and the flag is off, so the list shows "0". Changing only
  // the font keeps `raster` true. Once somebody picks "0" by hand, isModeChosenHere is true and
  // `raster` becomes false.
  const raster = mode === '2' || Boolean(wasAutomatic && mode === '0' && !isModeChosenHere);
  // The fields below the spread override what the window gives. `modeChosen` makes
  // escposLoadSettings keep `enabled` and `raster` at the next load. The tables are merged by
  // printer: { A: 17 } with table 6 shown for B becomes { A: 17, B: 6 }.
  const settings: EscposSettings = {
    ...shownOptions,
    enabled: mode === '1',
    raster,
    modeChosen: true,
    autoRasterDone: 1,
    codepages: {
      ...savedSettings.codepages,
      ...(!guessed && { [shownOptions.printerName]: shownOptions.codepage }),
    },
    // With this field the server can still switch the till back to the driver.
    ...(raster && wasAutomatic && { autoRaster: wasAutomatic }),
  };
  escposSaveSettings(settings);
  return settings;
}

export function escposUseDriver(): void {
  driverOption().hidden = false;
  modeSelect().value = '0';
  // Setting the value in code fires no event, so one is sent by hand. It must bubble, or the
  // block's listener wouldn't save. The listeners finish before the next line, so the status text
  // below is the one that stays.
  modeSelect().dispatchEvent(new Event('change', { bubbles: true }));
  escposSetStatus(
    'Выбрана печать через драйвер Windows — проверьте кнопкой «Тест печати» и нажмите «Сохранить»',
  );
}
