/**
 * Checks whether the server has newer files or settings than this page. If so, it marks the reload button,
 * but doesn't reload the page. It also applies the server's flags.
 */
import { askServer } from '../../../lib/server.ts';
import { posApplyFlags, posFlag } from '../../pos-core/index.ts';
import { showOutdatedReason } from './reload-button.ts';

const POS_VER_RELAY_FRESH_MS = 100_000;
const POS_VER_OWN_MAX_MS = 600_000;
/** Without a timeout, requests that get no answer would pile up. */
const TIMEOUT_MS = 10_000;

interface Versions {
  version: string;
  settings_version: string;
  sig: string;
  flags: unknown;
}

/**
 * The server's signature of its versions and flags, as the host's probe last reported it, and as the page
 * itself last read it.
 */
let hostSignature: { sig: string; at: number } | undefined;
let pageSignature: { sig: unknown; at: number } | undefined;

/** Not `Date.now`, because the computer's clock may be set back. */
const _posVerNow = () => performance.now();

export async function checkPosStaticVersion(): Promise<void> {
  if (window.isOfflineMode) return;
  const { ok, answer } = await askServer<Versions>('/api/pos/static-version', {
    timeoutMs: TIMEOUT_MS,
    notesFailure: false,
  });
  if (!ok) return;
  pageSignature = { sig: answer.sig, at: _posVerNow() };
  if (answer.flags) posApplyFlags(answer.flags);
  showOutdatedReason(outdatedReason(answer));
}

function outdatedReason({ version, settings_version }: Partial<Versions>): string {
  const isDifferent = (now: unknown, then: unknown) => Boolean(now && then) && String(now) !== String(then);
  if (typeof POS_STATIC_VERSION !== 'undefined' && isDifferent(version, POS_STATIC_VERSION)) {
    return 'Доступно обновление интерфейса — нажмите, чтобы обновить';
  }
  if (typeof POS_SETTINGS_VERSION !== 'undefined' && isDifferent(settings_version, POS_SETTINGS_VERSION)) {
    return 'Настройки магазина изменились — нажмите, чтобы применить';
  }
  return '';
}

/**
 * True while the page need not ask the server for its versions: the host's probe asks every few seconds
 * anyway, and has found nothing new.
 */
export function _posVerRelayCovers(): boolean {
  if (!posFlag('pos_ver_relay') || !hostSignature || hostSignature.sig !== pageSignature?.sig) return false;
  const now = _posVerNow();
  return now - hostSignature.at < POS_VER_RELAY_FRESH_MS && now - pageSignature.at < POS_VER_OWN_MAX_MS;
}

export function _posVerOnRelay(data?: { sig?: unknown }): void {
  const sig = data?.sig;
  if (typeof sig !== 'string' || !sig) return;
  const isNew = sig !== hostSignature?.sig;
  hostSignature = { sig, at: _posVerNow() };
  if (isNew && pageSignature && posFlag('pos_ver_relay')) checkPosStaticVersion();
}
