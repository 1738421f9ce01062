/**
 * Tells the shop's support which printers this till has and in which state they are, once for each page load.
 */
import { trackEvent } from '../../../lib/track-event.ts';
import { escposCodepageFor, escposLoadSettings } from '../direct/copy.ts';
import { censusDetails, truncate } from './census-details.ts';
import { printerHealth, printerHelperAvailable } from './printer-health.ts';

const EVENT_TYPE = 'pos.printers.census';

let _printerCensusSent = false;

export async function printerCensusReport(): Promise<void> {
  // These returns leave the flag unset, so a later call can still report once the helper and the
  // tracker are there.
  if (_printerCensusSent || !printerHelperAvailable() || !window.posDebugTrack) return;
  // Set before the first wait, so that a second call in the meantime doesn't send the event twice.
  // A failed report is therefore not tried again on this page.
  _printerCensusSent = true;
  try {
    // The settings fields are read after the alignment with the host, so they describe the copy
    // that the page will print with. `allSettled` also accepts the undefined that results when the
    // function is absent.
    await Promise.allSettled([window.escposHydrate?.()]);
    const till = await readTillIdentity();
    const { success, data, error, helper } = await window.DesktopBridge!.printer!.census!({ ids: true });
    if (!success || !data) {
      const helper_available = Boolean(helper?.helperAvailable);
      trackEvent(EVENT_TYPE, {
        ...till,
        ok: false,
        error: truncate(error || 'нет ответа', 160),
        helper_available,
      });
      return;
    }
    printerHealth.census = data;
    trackEvent(
      EVENT_TYPE,
      censusDetails(till, data, printerSettings.printer_name ?? '', printSettingsFields()),
    );
  } catch {
    // A failed report must not disturb the cashier.
  }
}

/**
 * The printer belongs to this computer, so the report names the register with which the computer is paired.
 */
async function readTillIdentity() {
  // If the configuration can't be read, the values of the page are used instead.
  const config = await window.DesktopBridge?.getConfig?.().catch(() => undefined);
  // `typeof` is needed because the page may not declare this global, and reading an undeclared
  // name would throw.
  const pageRegister = typeof POS_REGISTER_NAME === 'undefined' ? '' : POS_REGISTER_NAME;
  // The register comes from the computer's pairing before the page's own value, but for `store_id`
  // the page comes first and the configuration second.
  return {
    register: truncate(window.posScannerRegister || config?.cash_register_name || pageRegister, 60),
    register_id:
      config?.cash_register_id || (typeof POS_REGISTER_ID !== 'undefined' && POS_REGISTER_ID) || null,
    store_id: (typeof POS_STORE_ID !== 'undefined' && POS_STORE_ID) || config?.store_id || null,
    store_name: truncate(typeof POS_STORE_NAME === 'undefined' ? '' : POS_STORE_NAME, 60),
  };
}

function printSettingsFields() {
  // Raster is asked first, so `direct` is 2 when both modes answer yes, 1 for direct printing
  // without raster, and 0 for neither.
  const mode = {
    direct: window.escposRasterEnabled?.() ? 2 : window.escposEnabled?.() ? 1 : 0,
    auto_print: printerSettings.auto_print ? 1 : 0,
    ar: escposLoadSettings().autoRaster ? 1 : 0,
  };
  return { mode, direct: { ...codeTableFields(), ...window.escposSyncInfo?.() } };
}

/**
 * An error here costs only the fields about the code table; the rest of the report is still sent.
 */
function codeTableFields(): object {
  try {
    const options = window.escposPrintOpts?.();
    if (!options) return {};
    // `manual` means that the stored copy gives a code page for this printer; otherwise the one in
    // the options counts as a guess.
    const isOwnChoice = escposCodepageFor(escposLoadSettings(), options.printerName) !== undefined;
    return {
      cp: options.codepage,
      cp_src: isOwnChoice ? 'manual' : 'guess',
      enc: options.encoding ?? '',
      font: options.font ?? 0,
    };
  } catch {
    return {};
  }
}
