/**
 * Sends a page's request to a Kaspi terminal. The page can't do this itself, because the terminal's
 * certificate is self-signed. Even a payment is a GET request, and it must not be repeated. So each request
 * is sent only once, on its own connection, and redirects are not followed.
 */
import { errorText, isRecord, type UnknownRecord } from '../../records/result.ts';
import type { KaspiAnswer, TerminalRecord } from '../../records/terminal.ts';
import { sendRequest } from '../../server/send-request.ts';
import {
  _isLocalIPv4,
  BAD_IP,
  BAD_PORT,
  limitTimeout,
  parseJson,
  readPortNumber,
  TIMED_OUT,
} from './request-checks.ts';

const TERMINAL_TIMEOUT_DEFAULT = 10_000;
const MAX_TIMEOUT_MS = 180_000;
const TERMINAL_PATH_TIMEOUTS = new Map([
  ['/v2/payment', 60_000],
  ['/v2/refund', 60_000],
  ['/v2/register', 20_000],
  ['/v2/deviceinfo', 15_000],
]);

/** Never throws: every failure is in the field `error` of the answer. */
export async function kaspiRequest(
  terminal: (Partial<TerminalRecord> & { ip?: string }) | null,
  path: string,
  params?: UnknownRecord | null,
  opts?: { timeoutMs?: unknown } | null,
): Promise<KaspiAnswer> {
  const ip = String(terminal?.ip_address || terminal?.ip || '').trim();
  if (!terminal || !ip) return { error: 'Не указан IP терминала' };
  if (!_isLocalIPv4(ip)) return { error: BAD_IP };
  const port = readPortNumber(terminal.port);
  if (!port) return { error: BAD_PORT };

  const prefix = `[kaspi:${ip}]`;
  const hideTokens = createTokenMask(terminal.access_token, params?.refreshToken);
  try {
    const url = buildUrl(`https://${ip}:${port}`, path, params);
    const headers: Record<string, string> = {};
    if (terminal.access_token) headers.accesstoken = terminal.access_token;
    if (path === '/v2/status' && terminal.kaspi_device_terminal_id) {
      headers.terminalId = String(terminal.kaspi_device_terminal_id);
    }
    const defaultTimeout = TERMINAL_PATH_TIMEOUTS.get(path) ?? TERMINAL_TIMEOUT_DEFAULT;
    const timeout = limitTimeout(opts?.timeoutMs, defaultTimeout, MAX_TIMEOUT_MS);
    console.log(
      prefix,
      '→',
      url.pathname,
      maskTokenFields(params),
      maskTokenFields(headers),
      `timeout=${timeout}`,
    );
    const answer = await terminalHttpsRequest(url, { method: 'GET', headers, timeout });
    console.log(prefix, '←', url.pathname, describeAnswer(answer));
    return hideTokensInTexts(unwrapData(answer), hideTokens);
  } catch (failure) {
    const error = hideTokens(errorText(failure));
    console.error(prefix, 'ERR', withoutQuery(path), error);
    return { error };
  }
}

function buildUrl(origin: string, path: string, params?: UnknownRecord | null): URL {
  // Without a slash after the port, the path could change the host of the address.
  const url = String(path).startsWith('/') ? URL.parse(origin + path) : null;
  if (!url) throw new Error(`Invalid URL: ${origin}${withoutQuery(path)}`);
  for (const [name, value] of Object.entries(params ?? {})) {
    if (value !== null && value !== undefined && value !== '') url.searchParams.append(name, String(value));
  }
  return url;
}

/** `timeout` limits the time without new data, not the time of the whole request. */
async function terminalHttpsRequest(
  url: URL,
  { timeout, ...request }: { method: string; headers: Record<string, string>; timeout: number },
): Promise<unknown> {
  const cancel = new AbortController();
  const silenceTimer = setTimeout(() => cancel.abort(), timeout);
  try {
    const response = await sendRequest({ url, ...request }, { signal: cancel.signal, anyCertificate: true });
    silenceTimer.refresh();
    const chunks: Buffer[] = [];
    for await (const chunk of response) {
      chunks.push(chunk);
      silenceTimer.refresh();
    }
    const raw = Buffer.concat(chunks).toString('utf8');
    return parseJson(raw) ?? { raw, statusCode: response.statusCode };
  } catch (error) {
    throw cancel.signal.aborted ? new Error(TIMED_OUT) : error;
  } finally {
    clearTimeout(silenceTimer);
  }
}

function unwrapData(answer: unknown): KaspiAnswer {
  const hasData = isRecord(answer) && 'statusCode' in answer && isRecord(answer.data);
  return (hasData ? answer.data : answer) as KaspiAnswer;
}

function describeAnswer(answer: unknown): string {
  const top = isRecord(answer) ? answer : {};
  const inner = isRecord(top.data) ? top.data : {};
  const names = ['statusCode', 'processId', 'status', 'subStatus'];
  return names.map((name) => `${name}=${inner[name] ?? top[name] ?? '-'}`).join(' ');
}

const withoutQuery = (path: string) => String(path).split('?')[0];

function maskTokenFields(record?: UnknownRecord | null): string {
  return JSON.stringify(record ?? {}, (name, value) => (/token/i.test(name) ? '***' : value));
}

function createTokenMask(...tokens: unknown[]): (text: string) => string {
  return (text) =>
    tokens.reduce<string>((rest, token) => (token ? rest.replaceAll(String(token), '***') : rest), text);
}

/**
 * Hides the tokens in the terminal's error texts. A terminal may repeat the token that it refuses, and the
 * page shows and reports these texts.
 */
function hideTokensInTexts(answer: KaspiAnswer, hideTokens: (text: string) => string): KaspiAnswer {
  for (const field of ['errorText', 'message', 'raw'] as const) {
    if (typeof answer[field] === 'string') answer[field] = hideTokens(answer[field]);
  }
  return answer;
}
