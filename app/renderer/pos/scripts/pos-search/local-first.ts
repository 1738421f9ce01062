/**
 * Decides whether a lookup asks the local database before the server. The server has the newest prices, but a
 * slow connection must not stop the till. So after two failures in a row, the local database comes first for
 * three minutes.
 */

import { isDesktop } from '../../lib/context.ts';
import { findById } from '../../lib/dom.ts';
import { readStoredText, writeStoredText } from '../../lib/storage.ts';
import { posConnDoubt, posNetErrKind, posWaitNote, showToast } from '../pos-core/index.ts';

const SCAN_LOCAL_AFTER_FAILS = 2;
const SCAN_LOCAL_WINDOW_MS = 180_000;
/** If a failure comes this long after the first one, the counting starts again. */
const FAILURE_RUN_MS = 30_000;
const MODE_KEY = 'localSearchMode';

Object.assign(globalThis, { localSearchMode: false } satisfies Partial<typeof globalThis>);

let _posScanSrvFails = 0;
let _posScanFirstFailAt = 0;
let _posScanLocalUntil = 0;

/** Unlike the computer's clock, this time never jumps. */
const now = () => performance.now();

export function isLocalDatabaseFirst(): boolean {
  return isDesktop() && (!isOnline || localSearchMode || _posScanLocalWindow());
}

/** True if the slow server is the only reason to ask the local database first. */
export function avoidsSlowServer(): boolean {
  return isOnline && !localSearchMode && _posScanLocalWindow();
}

function _posScanLocalWindow(): boolean {
  return isDesktop() && now() < _posScanLocalUntil;
}

/** How long the server may take to find a product that the local database doesn't have. */
export function _posLocalFallbackTimeout(): number {
  return avoidsSlowServer() ? 1000 : 4000;
}

/** Notes how long the server took for a barcode. */
export function _posScanServerOk(startedAt: number): void {
  _posScanSrvFails = 0;
  const took = now() - startedAt;
  posWaitNote(`scan_t${[100, 200, 400].find((limit) => took <= limit) ?? 1000}`);
}

/** Counts only missing answers. A server that answers with an error is not avoided. */
export function _posScanServerFail(error: unknown): void {
  const kind = posNetErrKind(error);
  if (!isDesktop() || (kind !== 'to' && kind !== 'net')) return;
  if (now() - _posScanFirstFailAt > FAILURE_RUN_MS) _posScanSrvFails = 0;
  if (_posScanSrvFails === 0) _posScanFirstFailAt = now();
  _posScanSrvFails += 1;
  const startsLocalWindow = _posScanSrvFails >= SCAN_LOCAL_AFTER_FAILS;
  if (startsLocalWindow) {
    _posScanSrvFails = 0;
    _posScanLocalUntil = now() + SCAN_LOCAL_WINDOW_MS;
    posWaitNote('scan_lwin');
  }
  // A single slow answer doesn't prove that the connection is bad.
  if (kind === 'net' || startsLocalWindow) posConnDoubt(error, 'scan');
}

/** Restores the local search mode that the cashier had switched on or off before the page was reloaded. */
export function initLocalSearchMode(): void {
  if (!isDesktop()) return;
  localSearchMode = readStoredText(MODE_KEY) === 'true';
  updateLocalSearchToggle();
}

export function updateLocalSearchToggle(): void {
  findById('localSearchToggle')?.classList.toggle('active', localSearchMode);
}

export function toggleLocalSearch(): void {
  if (!isDesktop()) return;
  localSearchMode = !localSearchMode;
  writeStoredText(MODE_KEY, String(localSearchMode));
  updateLocalSearchToggle();
  if (localSearchMode) showToast('Локальный поиск включён');
  else showToast('Локальный поиск выключен', 'warning');
}
