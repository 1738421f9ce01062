/**
 * The online page and the offline page have separate storages, each with a copy of the settings for direct
 * printing. Both copies follow the settings that the host keeps in `config.json` (`EscposRecord`).
 */
import type {
  EscposRecord,
  EscposSaveRequest,
  EscposSettings,
  PageOrigin,
} from '../../../../../printing/escpos/records.ts';
import { sortedJson } from '../../../../../printing/escpos/sorted-json.ts';
import { readStoredText } from '../../../lib/storage.ts';
import { posFlag } from '../../pos-core/index.ts';
import {
  _escHash,
  _escStrip,
  _escWriteLS,
  ESCPOS_LS_KEY,
  readStoredCopy,
  type SettingsCopy,
  writeStoredCopy,
} from './copy.ts';

type MaybeRecord = EscposRecord | null | undefined;

/** The host's settings as last seen. Undefined until the online page has given its copy to the host. */
let _escEnv: EscposRecord | undefined;
let _escHydrating: Promise<void> | undefined;
let _escChain = Promise.resolve();
let _escLast: object | undefined;

const canHostStoreSettings = () =>
  Boolean(window.DesktopBridge?.print?.escposGet && window.DesktopBridge.print.escposSave);
const pageOrigin = (): PageOrigin => (window.isOfflineMode ? 'offline' : 'online');
const isSameContent = (one: object = {}, other: object = {}) => sortedJson(one) === sortedJson(other);
const isEmpty = (settings: object) => Object.keys(settings).length === 0;

/** If the host doesn't answer, the result is a failure without a reason. */
async function saveSettingsInHost(
  request: EscposSaveRequest,
): Promise<{ ok?: boolean; record?: MaybeRecord; error: string }> {
  const answer = await window.DesktopBridge!.print!.escposSave!({ origin: pageOrigin(), ...request }).catch(
    () => null,
  );
  return { ...answer, error: String(answer?.error ?? '').slice(0, 40) };
}

function noteSyncEvent(kind: 'adopt' | 'reject' | 'repush' | 'save_fail', members: object): void {
  _escLast = { kind, at: new Date().toISOString().slice(0, 16), ...members };
}

/** Synchronises this page's copy with the host's settings, once for each load of the page. Never rejects. */
export function escposHydrate(): Promise<void> {
  _escHydrating ??= alignCopyWithHost().catch((error) =>
    console.warn('Сверка настроек прямой печати:', error),
  );
  return _escHydrating;
}

async function alignCopyWithHost(): Promise<void> {
  if (!canHostStoreSettings()) return;
  const copyText = readStoredText(ESCPOS_LS_KEY);
  const copy = readStoredCopy();
  let record: MaybeRecord = await window.DesktopBridge!.print!.escposGet!();
  if (record?.adopted_at) record = await alignWithAdoptedRecord(record, copy, copyText);
  else if (window.isOfflineMode) record = await keepOfflineCopy(record, _escStrip(copy));
  else record = await offerCopyToHost(_escStrip(copy), copyText);

  _escEnv = record?.adopted_at ? record : undefined;
  if (window.isOfflineMode && record?.auto_raster_flag === false) {
    window.POS_FLAGS = { ...window.POS_FLAGS, auto_raster: false };
  }
  escposSyncFlags();
}

async function offerCopyToHost(copySettings: EscposSettings, copyText: string | null): Promise<MaybeRecord> {
  const { ok, record, error } = await saveSettingsInHost({ adopt: true, data: copySettings });
  if (ok && record?.adopted_at) {
    _escWriteLS(record.data, copyText);
    noteSyncEvent('adopt', {
      from: record.adopted_from,
      mode: _escMode(record.data),
      ...offlineCopyFields(record),
    });
  } else noteSyncEvent('reject', { error: error || 'no_answer' });
  return record;
}

/** Keeps the old settings of the offline page for support, before they are overwritten. */
async function keepOfflineCopy(record: MaybeRecord, copySettings: EscposSettings): Promise<MaybeRecord> {
  if (isEmpty(copySettings) || record?.offline_seen) return record;
  return (await saveSettingsInHost({ offline_seen: copySettings })).record ?? record;
}

async function alignWithAdoptedRecord(
  record: EscposRecord,
  copy: SettingsCopy,
  copyText: string | null,
): Promise<MaybeRecord> {
  const copySettings = _escStrip(copy);
  if (isSameContent(copySettings, record.data)) {
    if (copy._cfgHash !== _escHash(copySettings)) _escWriteLS(record.data, copyText);
    return record;
  }
  if (!mayCopyReplaceRecord(copy, record)) {
    const noted = window.isOfflineMode ? await keepOfflineCopy(record, copySettings) : record;
    _escWriteLS(noted?.data, copyText);
    return noted;
  }
  const answer = await saveSettingsInHost({ data: copySettings });
  const savedRecord = answer.ok ? answer.record : undefined;
  noteSyncEvent(savedRecord ? 'repush' : 'save_fail', { origin: pageOrigin(), error: answer.error });
  if (savedRecord) _escWriteLS(savedRecord.data, copyText);
  return savedRecord ?? record;
}

function mayCopyReplaceRecord(copy: SettingsCopy, record: EscposRecord): boolean {
  if (isEmpty(_escStrip(copy))) return false;
  const hasFingerprint = typeof copy._cfgHash === 'string';
  const isChanged = hasFingerprint && copy._cfgHash !== _escHash(copy);
  if (!window.isOfflineMode) return !hasFingerprint || isChanged;
  // Only the online page may switch to printing pictures by itself.
  return isChanged && !(copy.raster === true && copy.autoRaster && record.data?.raster !== true);
}

/**
 * Runs one write after the other, and all of them after `escposHydrate`, because that function first reads
 * the host's settings.
 */
function queueWrite(write: () => Promise<void>): void {
  if (!canHostStoreSettings()) return;
  _escChain = _escChain
    .then(escposHydrate)
    .then(write)
    .catch((error) => console.warn('Запись настроек прямой печати:', error));
}

export function escposSaveSettings(settings: SettingsCopy): void {
  const data = _escStrip(settings);
  // Keep the old hash. When the page is loaded again, the hash shows that the host has not saved these
  // settings yet.
  writeStoredCopy({ ...data, _cfgHash: readStoredCopy()._cfgHash });
  queueWrite(() => _escPush(data));
}

async function _escPush(data: EscposSettings): Promise<void> {
  if (!_escEnv) return;
  const { ok, record, error } = await saveSettingsInHost({ data });
  if (!ok || !record) return noteSyncEvent('save_fail', { error: error || 'no_answer' });
  _escEnv = record;
  if (isSameContent(_escStrip(readStoredCopy()), record.data))
    _escWriteLS(record.data, readStoredText(ESCPOS_LS_KEY));
}

/**
 * The server's flags reach only the online page. That page saves `auto_raster` in the host, where the offline
 * page reads it.
 */
export function escposSyncFlags(): void {
  if (window.isOfflineMode) return;
  const auto_raster = posFlag('auto_raster');
  queueWrite(async () => {
    if (_escEnv?.auto_raster_flag === auto_raster) return;
    const { ok, record } = await saveSettingsInHost({ flags: { auto_raster } });
    if (ok && record?.adopted_at) _escEnv = record;
  });
}

function _escMode(settings?: EscposSettings): 0 | 1 | 2 {
  if (settings?.modeChosen !== true) return 0;
  return settings.raster === true ? 2 : settings.enabled === true ? 1 : 0;
}

function offlineCopyFields({ offline_seen, data }: EscposRecord) {
  if (!offline_seen) return { off_mode: -1, differ: -1 };
  return { off_mode: _escMode(offline_seen), differ: isSameContent(offline_seen, data) ? 0 : 1 };
}

/** Details for the report about this till's printers. */
export function escposSyncInfo(): object {
  if (!canHostStoreSettings()) return { esc_src: 'ls-noexe' };
  const event = _escLast && { esc_ev: _escLast };
  if (!_escEnv) return { esc_src: 'ls', ...event };
  const { off_mode, differ } = offlineCopyFields(_escEnv);
  return {
    esc_src: 'config',
    esc_from: _escEnv.adopted_from ?? '',
    esc_at: _escEnv.adopted_at?.slice(0, 10),
    esc_by: _escEnv.updated_by ?? '',
    off_prev: off_mode,
    off_differ: differ,
    ar_flag: _escEnv.auto_raster_flag === false ? 0 : 1,
    ...event,
  };
}
