/** The rules of this machine's record of direct printing. Nothing is repaired: settings with one bad field are refused. */
import type { Host } from '../../host.ts';
import { errorText, isRecord, type Loose } from '../../records/result.ts';
import type { EscposRecord, EscposSave, EscposSaved, EscposSettings } from './records.ts';
import { stableText } from './stable-text.ts';

export const MAX_JSON = 8192;
/** Fields of newer pages, which this host keeps without knowing them. */
const MOST_UNLISTED = 20;

type Check = (value: unknown) => boolean;

const oneOf =
  (...allowed: unknown[]): Check =>
  (value) =>
    allowed.includes(value);
const whole =
  (least: number, most: number): Check =>
  (value) =>
    Number.isInteger(value) && Number(value) >= least && Number(value) <= most;
const text =
  (longest: number): Check =>
  (value) =>
    typeof value === 'string' && value.length <= longest;
const yesOrNo = oneOf(true, false);
const isTable = whole(0, 255);
const isQueueName = text(120);

const CHECKS: Record<keyof EscposSettings, Check> = {
  enabled: yesOrNo,
  raster: yesOrNo,
  modeChosen: yesOrNo,
  cut: yesOrNo,
  drawer: yesOrNo,
  legacyCodepage: yesOrNo,
  autoRasterDone: oneOf(0, 1, true, false),
  autoRaster: (value) =>
    isRecord(value)
      ? (value.at === undefined || text(10)(value.at)) &&
        (value.from === undefined || whole(0, 2)(value.from))
      : value === null || value === false,
  encoding: oneOf('cp866', 'cp1251'),
  transport: oneOf('spooler', 'tcp', 'serial', 'file'),
  codepage: (value) => value === null || isTable(value),
  codepages: (value) =>
    isRecord(value) &&
    Object.keys(value).length <= 32 &&
    Object.entries(value).every(([name, table]) => isQueueName(name) && isTable(table)),
  font: oneOf(0, 1),
  port: whole(1, 65535),
  baudRate: whole(1200, 921600),
  printerName: isQueueName,
  host: text(255),
  path: text(260),
  paperWidth: oneOf(58, 80),
};

export function sanitizeData(
  given: unknown,
): { ok: true; data: EscposSettings } | { ok: false; error: string } {
  const refused = (error: string) => ({ ok: false as const, error });
  if (!isRecord(given)) return refused('not_object');
  try {
    if (JSON.stringify(given).length > MAX_JSON) return refused('too_big');
  } catch {
    return refused('not_json');
  }
  const data: Loose = {};
  let unlisted = 0;
  for (const [field, value] of Object.entries(given)) {
    // Such fields are a page's own marks.
    if (field.startsWith('_') || value === undefined) continue;
    const check = Object.hasOwn(CHECKS, field) ? CHECKS[field as keyof EscposSettings] : undefined;
    if (check ? !check(value) : typeof value === 'object' && value !== null) return refused(`bad_${field}`);
    if (!check && ++unlisted > MOST_UNLISTED) return refused('too_many_fields');
    data[field] = value;
  }
  return { ok: true, data };
}

export function getRecord(config: { escpos_settings?: unknown }): EscposRecord | null {
  return isRecord(config.escpos_settings) ? config.escpos_settings : null;
}

export function applySave(given: unknown, request: EscposSave | undefined, now: string): EscposSaved {
  const stored: EscposRecord | null = isRecord(given) ? given : null;
  const refused = (error: string) => ({ ok: false as const, error, record: stored });
  const origin = request?.origin;
  if (!request || (origin !== 'online' && origin !== 'offline')) return refused('bad_origin');
  const record = { ...stored };
  const changed = origin === 'online' ? noteSwitch(record, request) : noteOfflineCopy(record, request, now);
  if (request.data === undefined) return { ok: true, record, changed };

  // The online page's copy is the one that the till has been printing with.
  if (!record.adopted_at && !(origin === 'online' && request.adopt === true)) {
    return changed ? { ok: true, record, changed, skipped: 'not_adopted' } : refused('not_adopted');
  }
  const checked = sanitizeData(request.data);
  if (!checked.ok) return refused(checked.error);
  const { data } = checked;
  if (!record.adopted_at) {
    record.adopted_at = now;
    record.adopted_from = Object.keys(data).length > 0 ? 'online' : 'online-empty';
  } else if (stableText(record.data ?? {}) === stableText(data)) return { ok: true, record, changed };
  return { ok: true, record: { ...record, data, updated_at: now, updated_by: origin }, changed: true };
}

function noteSwitch(record: EscposRecord, { flags }: EscposSave): boolean {
  const isOn = flags?.auto_raster;
  if (typeof isOn !== 'boolean' || isOn === record.auto_raster_flag) return false;
  record.auto_raster_flag = isOn;
  return true;
}

function noteOfflineCopy(record: EscposRecord, { offline_seen }: EscposSave, now: string): boolean {
  if (offline_seen === undefined || record.offline_seen) return false;
  const checked = sanitizeData(isRecord(offline_seen) ? offline_seen : {});
  record.offline_seen = checked.ok ? checked.data : { invalid: true };
  record.offline_seen_at = now;
  return true;
}

export function addEscposStore({ config, handle }: Pick<Host, 'config' | 'handle'>): void {
  function save(request?: EscposSave): EscposSaved {
    const settings = config.load();
    const answer = applySave(getRecord(settings), request, new Date().toISOString());
    if (!answer.ok || !answer.changed) return answer;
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
        return save(request);
      } catch (error) {
        return { ok: false, error: `exception: ${errorText(error)}`, record: null };
      }
    },
  });
}
