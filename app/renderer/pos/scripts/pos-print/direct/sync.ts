/** The online and the offline page have a storage each. Both copies follow the machine's one record. */
import type {
  EscposRecord,
  EscposSave,
  EscposSettings,
  PageOrigin,
} from '../../../../../printing/escpos/records.ts';
import { stableText } from '../../../../../printing/escpos/stable-text.ts';
import { readText } from '../../../lib/storage.ts';
import { posFlag } from '../../pos-core/index.ts';
import { _escHash, _escStrip, _escWriteLS, type Copy, ESCPOS_LS_KEY, storeCopy, storedCopy } from './copy.ts';

type Known = EscposRecord | null | undefined;

/** The record as last seen, once it is adopted. */
let _escEnv: EscposRecord | undefined;
let _escHydrating: Promise<void> | undefined;
let _escChain = Promise.resolve();
let _escLast: object | undefined;

const hostKeepsRecord = () =>
  Boolean(window.DesktopBridge?.print?.escposGet && window.DesktopBridge.print.escposSave);
const pageOrigin = (): PageOrigin => (window.isOfflineMode ? 'offline' : 'online');
const isSame = (one: object = {}, other: object = {}) => stableText(one) === stableText(other);
const isEmpty = (settings: object) => Object.keys(settings).length === 0;

/** No answer is a refusal without a reason. */
async function save(request: EscposSave): Promise<{ ok?: boolean; record?: Known; error: string }> {
  const answer = await window.DesktopBridge!.print!.escposSave!({ origin: pageOrigin(), ...request }).catch(
    () => null,
  );
  return { ...answer, error: String(answer?.error ?? '').slice(0, 40) };
}

function note(kind: 'adopt' | 'reject' | 'repush' | 'save_fail', members: object): void {
  _escLast = { kind, at: new Date().toISOString().slice(0, 16), ...members };
}

/** Once for a page. Never rejects. */
export function escposHydrate(): Promise<void> {
  _escHydrating ??= align().catch((error) => console.warn('Сверка настроек прямой печати:', error));
  return _escHydrating;
}

async function align(): Promise<void> {
  if (!hostKeepsRecord()) return;
  const text = readText(ESCPOS_LS_KEY);
  const copy = storedCopy();
  let record: Known = await window.DesktopBridge!.print!.escposGet!();
  if (record?.adopted_at) record = await follow(record, copy, text);
  else if (window.isOfflineMode) record = await leaveNote(record, _escStrip(copy));
  else record = await adopt(_escStrip(copy), text);

  _escEnv = record?.adopted_at ? record : undefined;
  if (window.isOfflineMode && record?.auto_raster_flag === false) {
    window.POS_FLAGS = { ...window.POS_FLAGS, auto_raster: false };
  }
  escposSyncFlags();
}

async function adopt(mine: EscposSettings, text: string | null): Promise<Known> {
  const { ok, record, error } = await save({ adopt: true, data: mine });
  if (ok && record?.adopted_at) {
    _escWriteLS(record.data, text);
    note('adopt', { from: record.adopted_from, mode: _escMode(record.data), ...offlineFacts(record) });
  } else note('reject', { error: error || 'no_answer' });
  return record;
}

/** What the offline page printed with is kept for the support before it is lost. */
async function leaveNote(record: Known, mine: EscposSettings): Promise<Known> {
  if (isEmpty(mine) || record?.offline_seen) return record;
  return (await save({ offline_seen: mine })).record ?? record;
}

async function follow(record: EscposRecord, copy: Copy, text: string | null): Promise<Known> {
  const mine = _escStrip(copy);
  if (isSame(mine, record.data)) {
    if (copy._cfgHash !== _escHash(mine)) _escWriteLS(record.data, text);
    return record;
  }
  if (!copyWins(copy, record)) {
    const noted = window.isOfflineMode ? await leaveNote(record, mine) : record;
    _escWriteLS(noted?.data, text);
    return noted;
  }
  const answer = await save({ data: mine });
  const taken = answer.ok ? answer.record : undefined;
  note(taken ? 'repush' : 'save_fail', { origin: pageOrigin(), error: answer.error });
  if (taken) _escWriteLS(taken.data, text);
  return taken ?? record;
}

function copyWins(copy: Copy, record: EscposRecord): boolean {
  if (isEmpty(_escStrip(copy))) return false;
  const hasMark = typeof copy._cfgHash === 'string';
  const isChanged = hasMark && copy._cfgHash !== _escHash(copy);
  if (!window.isOfflineMode) return !hasMark || isChanged;
  // Only the online page may change to raster by itself.
  return isChanged && !(copy.raster === true && copy.autoRaster && record.data?.raster !== true);
}

/** One after the other, and all after the alignment: the first data in a record is never an edit. */
function inTurn(write: () => Promise<void>): void {
  if (!hostKeepsRecord()) return;
  _escChain = _escChain
    .then(escposHydrate)
    .then(write)
    .catch((error) => console.warn('Запись настроек прямой печати:', error));
}

export function escposSaveSettings(settings: Copy): void {
  const data = _escStrip(settings);
  // With its old mark the copy shows the next page that the record has not taken it yet.
  storeCopy({ ...data, _cfgHash: storedCopy()._cfgHash });
  inTurn(() => _escPush(data));
}

async function _escPush(data: EscposSettings): Promise<void> {
  if (!_escEnv) return;
  const { ok, record, error } = await save({ data });
  if (!ok || !record) return note('save_fail', { error: error || 'no_answer' });
  _escEnv = record;
  if (isSame(_escStrip(storedCopy()), record.data)) _escWriteLS(record.data, readText(ESCPOS_LS_KEY));
}

/** The server's switches reach only the online page; the offline one finds this one in the record. */
export function escposSyncFlags(): void {
  if (window.isOfflineMode) return;
  const auto_raster = posFlag('auto_raster');
  inTurn(async () => {
    if (_escEnv?.auto_raster_flag === auto_raster) return;
    const { ok, record } = await save({ flags: { auto_raster } });
    if (ok && record?.adopted_at) _escEnv = record;
  });
}

function _escMode(settings?: EscposSettings): 0 | 1 | 2 {
  if (settings?.modeChosen !== true) return 0;
  return settings.raster === true ? 2 : settings.enabled === true ? 1 : 0;
}

function offlineFacts({ offline_seen, data }: EscposRecord) {
  if (!offline_seen) return { off_mode: -1, differ: -1 };
  return { off_mode: _escMode(offline_seen), differ: isSame(offline_seen, data) ? 0 : 1 };
}

/** For the report on this till's printers. */
export function escposSyncInfo(): object {
  if (!hostKeepsRecord()) return { esc_src: 'ls-noexe' };
  const event = _escLast && { esc_ev: _escLast };
  if (!_escEnv) return { esc_src: 'ls', ...event };
  const { off_mode, differ } = offlineFacts(_escEnv);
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
