/**
 * Checks and stores this machine's settings for direct printing. If one field is wrong, all settings of that
 * save are refused: nothing is corrected.
 */
import type { Host } from '../../host.ts';
import { errorText, isRecord, type UnknownRecord } from '../../records/result.ts';
import type { EscposRecord, EscposSaveRequest, EscposSaveResult, EscposSettings } from './records.ts';
import { sortedJson } from './sorted-json.ts';

/**
 * The limit counts the characters of the settings' JSON text, including fields that sanitizeData
 * later leaves out.
 */
export const MAX_JSON = 8192;
/** Newer pages may send fields that this host does not know. It stores them, but refuses more than this. */
const MAX_UNKNOWN_FIELDS = 20;

type FieldCheck = (value: unknown) => boolean;

/**
 * Nothing is converted before comparing: the paper width 58 passes, the text '58' is refused.
 */
const isOneOf =
  (...allowed: unknown[]): FieldCheck =>
  (value) =>
    allowed.includes(value);
const isWholeNumber =
  (least: number, most: number): FieldCheck =>
  (value) =>
    Number.isInteger(value) && Number(value) >= least && Number(value) <= most;
const isTextUpTo =
  (longest: number): FieldCheck =>
  (value) =>
    typeof value === 'string' && value.length <= longest;
const isBoolean = isOneOf(true, false);
const isTableNumber = isWholeNumber(0, 255);
const isQueueName = isTextUpTo(120);

/**
 * The key type demands a check for every field of EscposSettings, so a field added there must get
 * its check here before the types agree.
 */
const CHECKS: Record<keyof EscposSettings, FieldCheck> = {
  enabled: isBoolean,
  raster: isBoolean,
  modeChosen: isBoolean,
  cut: isBoolean,
  drawer: isBoolean,
  legacyCodepage: isBoolean,
  autoRasterDone: isOneOf(0, 1, true, false),
  autoRaster: (value) =>
    isRecord(value)
      ? (value.at === undefined || isTextUpTo(10)(value.at)) &&
        (value.from === undefined || isWholeNumber(0, 2)(value.from))
      : value === null || value === false,
  encoding: isOneOf('cp866', 'cp1251'),
  transport: isOneOf('spooler', 'tcp', 'serial', 'file'),
  codepage: (value) => value === null || isTableNumber(value),
  // For example, { 'XP-58': 17 } passes. The table number 256, a 33rd printer or a name of 121
  // characters refuses the whole list.
  codepages: (value) =>
    isRecord(value) &&
    Object.keys(value).length <= 32 &&
    Object.entries(value).every(([name, table]) => isQueueName(name) && isTableNumber(table)),
  font: isOneOf(0, 1),
  port: isWholeNumber(1, 65535),
  baudRate: isWholeNumber(1200, 921600),
  printerName: isQueueName,
  host: isTextUpTo(255),
  path: isTextUpTo(260),
  paperWidth: isOneOf(58, 80),
};

/**
 * Copies the accepted fields into a new object and stops at the first bad one, whose name becomes
 * part of the error, such as bad_port.
 */
export function sanitizeData(
  given: unknown,
): { ok: true; data: EscposSettings } | { ok: false; error: string } {
  const failure = (error: string) => ({ ok: false as const, error });
  if (!isRecord(given)) return failure('not_object');
  try {
    // JSON.stringify throws on an object that contains itself and on a BigInt. Both end as
    // not_json.
    if (JSON.stringify(given).length > MAX_JSON) return failure('too_big');
  } catch {
    return failure('not_json');
  }
  const data: UnknownRecord = {};
  let unknownFields = 0;
  for (const [field, value] of Object.entries(given)) {
    // Fields that begin with "_" are for the page's own use, so they are not stored.
    if (field.startsWith('_') || value === undefined) continue;
    // Without hasOwn, a field called toString would find the method that objects inherit, and that
    // would be taken for its check.
    const check = Object.hasOwn(CHECKS, field) ? CHECKS[field as keyof EscposSettings] : undefined;
    // Only known fields may hold lists or objects. An unknown field may hold a simple value or
    // null.
    if (check ? !check(value) : typeof value === 'object' && value !== null) return failure(`bad_${field}`);
    if (!check && ++unknownFields > MAX_UNKNOWN_FIELDS) return failure('too_many_fields');
    data[field] = value;
  }
  return { ok: true, data };
}

export function getRecord(config: { escpos_settings?: unknown }): EscposRecord | null {
  return isRecord(config.escpos_settings) ? config.escpos_settings : null;
}

/**
 * Works out the new record without writing it. The helpers change a shallow copy, so a failure can
 * return the stored record as it was; a new flag or offline copy in the same request is then
 * dropped too.
 */
export function applySave(
  given: unknown,
  request: EscposSaveRequest | undefined,
  now: string,
): EscposSaveResult {
  const stored: EscposRecord | null = isRecord(given) ? given : null;
  const failure = (error: string) => ({ ok: false as const, error, record: stored });
  const origin = request?.origin;
  if (!request || (origin !== 'online' && origin !== 'offline')) return failure('bad_origin');
  const record = { ...stored };
  // Runs before the settings are looked at, so a request without data can still store the server's
  // flag or the offline copy.
  const changed =
    origin === 'online' ? updateAutoRasterFlag(record, request) : keepOfflineCopy(record, request, now);
  if (request.data === undefined) return { ok: true, record, changed };

  // Only the online page may create the settings, because the till has printed
  // with that page's copy until now.
  if (!record.adopted_at && !(origin === 'online' && request.adopt === true)) {
    // If the flag or the offline copy changed, the answer must be ok, because saveRecord writes
    // nothing after a failure.
    return changed ? { ok: true, record, changed, skipped: 'not_adopted' } : failure('not_adopted');
  }
  const checked = sanitizeData(request.data);
  if (!checked.ok) return failure(checked.error);
  const { data } = checked;
  if (!record.adopted_at) {
    record.adopted_at = now;
    // Empty settings count as adopted too, and later saves no longer need `adopt`.
    record.adopted_from = Object.keys(data).length > 0 ? 'online' : 'online-empty';
  } else if (sortedJson(record.data ?? {}) === sortedJson(data)) return { ok: true, record, changed };
  // The new data replaces the old as a whole, so a field that the page left out is gone
  // afterwards.
  return { ok: true, record: { ...record, data, updated_at: now, updated_by: origin }, changed: true };
}

function updateAutoRasterFlag(record: EscposRecord, { flags }: EscposSaveRequest): boolean {
  const isOn = flags?.auto_raster;
  if (typeof isOn !== 'boolean' || isOn === record.auto_raster_flag) return false;
  record.auto_raster_flag = isOn;
  return true;
}

/**
 * Stores the offline page's settings once. Even an empty copy or { invalid: true } counts as
 * present, so a later request cannot replace it.
 */
function keepOfflineCopy(record: EscposRecord, { offline_seen }: EscposSaveRequest, now: string): boolean {
  if (offline_seen === undefined || record.offline_seen) return false;
  const checked = sanitizeData(isRecord(offline_seen) ? offline_seen : {});
  record.offline_seen = checked.ok ? checked.data : { invalid: true };
  record.offline_seen_at = now;
  return true;
}

export function addEscposSettingsRequests({ config, handle }: Pick<Host, 'config' | 'handle'>): void {
  function saveRecord(request?: EscposSaveRequest): EscposSaveResult {
    const settings = config.load();
    const answer = applySave(getRecord(settings), request, new Date().toISOString());
    if (!answer.ok || !answer.changed) return answer;
    // The other settings just loaded are passed back beside the new record, so that saving it does
    // not drop them.
    if (config.save({ ...settings, escpos_settings: { ...answer.record } })) return answer;
    return { ok: false, error: 'save_failed', record: getRecord(config.load()) };
  }

  handle({
    'print:escpos-get': () => {
      try {
        return getRecord(config.load());
      } catch {
        return null;
      }
    },
    'print:escpos-save': (request) => {
      try {
        return saveRecord(request);
      } catch (error) {
        return { ok: false, error: `exception: ${errorText(error)}`, record: null };
      }
    },
  });
}
