/*
 * Sends one connect request and reduces the outcome to true or false, with the reason kept in
 * `connLastProbeKind`. A good answer also carries the shop's rules, which are applied one after
 * another before the result is returned. The functions here don't count probes or change
 * `isOnline`; that happens when the result is given to the automaton.
 */
import type { AppConfig } from '../config/schema.ts';
import { type Host, type ServerAnswer, SYNC_SETTINGS } from '../host.ts';
import { errorText } from '../records/result.ts';
import { isNotJson, isSuccess } from '../server/answer.ts';
import { askToConnect } from '../server/ask-server.ts';
import { type Automaton, applyConnParams, type ProbeKind } from './automaton.ts';
import { acceptedServerUrl } from './server-move.ts';
import { changedSettings, sentSettingNames } from './shop-settings.ts';

export type ProbeHost = Pick<
  Host,
  'version' | 'state' | 'config' | 'http' | 'window' | 'telemetry' | 'sync' | 'database' | 'session'
>;

/**
 * Asks the server whether it accepts this till, and applies the shop's rules from a good answer. Returns
 * false for every failure. Never throws.
 */
export async function checkConnection(host: ProbeHost, conn: Automaton): Promise<boolean> {
  const config = host.config.load();
  // A till without a server address sends nothing, and `connLastProbeKind` keeps the value of the
  // probe before.
  if (!config.server_url) return false;
  try {
    // The default turns a missing register into null, because JSON would drop an undefined field
    // from the body.
    const { server_url, shop_code, token, cash_register_id = null } = config;
    const till = { shop_code, token, app_version: host.version, cash_register_id };
    const answer = await askToConnect(host, server_url, till, SYNC_SETTINGS.connectionTimeoutMs);
    if (answer.success) await applyConnectAnswer(host, conn, config, answer);
    // An answer that is readable but not a success counts as denied, for example a 401 with a JSON
    // body.
    conn.connLastProbeKind = isSuccess(answer) ? 'ok' : isNotJson(answer) ? 'not_json' : 'denied';
    return isSuccess(answer);
  } catch (error) {
    conn.connLastProbeKind = failureKind(host, error);
    return false;
  }
}

function failureKind(host: ProbeHost, error: unknown): ProbeKind {
  // The time-out is recognised by its exact text. If the text changes where the error is made,
  // time-outs are reported as another kind.
  if (errorText(error) === 'Request timeout') return 'timeout';
  return host.http.isAbortedRequestError(error) ? 'aborted' : 'net_error';
}

/**
 * If one step fails, the others still run, and the probe is still good. The server did answer, so a busy
 * database must not take the till offline.
 */
async function applyConnectAnswer(
  host: ProbeHost,
  conn: Automaton,
  config: AppConfig,
  answer: ServerAnswer,
): Promise<void> {
  const { pos_sig, loyalty, pos_block_sale_without_stock: blockSale } = answer;

  await runOrLogError('applyConnParams:', () => applyConnParams(conn, answer.conn));
  await runOrLogError('applySyncParams:', () => host.sync.applySyncParams(answer.sync));
  await runOrLogError('pos-ver:', () => {
    // A signature of 1 to 64 characters is passed on. Anything else is skipped without a message,
    // and the probe goes on.
    if (typeof pos_sig !== 'string' || pos_sig.length < 1 || pos_sig.length > 64) return;
    host.window.push('pos-ver', { sig: pos_sig });
  });
  if (answer.store_id) host.session.enterStore(answer.store_id);
  await runOrLogError('Ошибка обновления config из сервера:', () => updateConfig(host, config, answer));
  await runOrLogError('Ошибка сохранения loyalty из /connect:', async () => {
    // The null check is needed because `typeof null` is also 'object'.
    if (typeof loyalty === 'object' && loyalty !== null) await host.database.setLoyaltySettings(loyalty);
  });
  await runOrLogError('Не удалось сохранить pos_block_sale_without_stock из /connect:', async () => {
    // A missing field leaves the stored setting alone, while null counts as a value and is saved
    // as false.
    if (blockSale === undefined) return;
    const { transitionToTrue } = await host.database.setPosBlockSaleWithoutStock(Boolean(blockSale));
    if (!transitionToTrue) return;
    console.log(
      'Блокировка продаж без остатка ВКЛЮЧЕНА админом — следующий syncStock притащит полный список',
    );
  });
}

/**
 * Awaiting inside the `try` catches both an exception thrown directly and a rejected promise, so
 * the next step can run.
 */
async function runOrLogError(failure: string, work: () => void | Promise<void>): Promise<void> {
  try {
    await work();
  } catch (error) {
    console.error(failure, errorText(error));
  }
}

function updateConfig(host: ProbeHost, configBefore: AppConfig, answer: ServerAnswer): void {
  // The comparison uses the settings from the start of the probe, but just the differences are
  // saved, on top of freshly loaded settings. A field that a page saved meanwhile survives unless
  // the server changes that same field.
  const changes = changedSettings(configBefore, answer);
  const server_url = acceptedServerUrl(answer.server_url, configBefore.server_url);
  if (server_url) {
    changes.server_url = server_url;
    console.log('Адрес сервера изменён по команде сервера:', server_url);
    host.telemetry.trackDebugEvent('pos.domain.migrated', {
      to: new URL(server_url).host,
      source: 'connect',
    });
  }
  // Without this return, each good probe would save the settings again, even with nothing new.
  if (Object.keys(changes).length === 0) return;
  // Load the settings again, because a page may have saved some while the probe was running.
  if (host.config.save({ ...host.config.load(), ...changes })) {
    console.log('Config обновлён из сервера:', sentSettingNames(answer).join(', '));
  }
}
