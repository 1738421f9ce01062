/**
 * Sends a page's request to a terminal of any bank. The terminal may be silent for minutes, so there is only
 * one time limit for the whole request. The till does not check the connection in the meantime, because a
 * short loss of Wi-Fi would then end it. The page decides what to send and how to read the answer. By `code`,
 * and by "connect E…" in `error`, the page sees whether the terminal can have got the request.
 */
import type { IncomingMessage } from 'node:http';
import { createSecureContext } from 'node:tls';
import { errorText, isRecord, type UnknownRecord } from '../../records/result.ts';
import type { RawResult } from '../../records/terminal.ts';
import type { OutgoingRequest } from '../../server/redirect.ts';
import { type SendOptions, sendRequest } from '../../server/send-request.ts';
import {
  _isLocalIPv4,
  BAD_IP,
  BAD_PORT,
  limitTimeout,
  parseJson,
  readPortNumber,
  TIMED_OUT,
} from './request-checks.ts';

const RAW_TIMEOUT_DEFAULT = 15_000;
const RAW_TIMEOUT_MAX = 600_000;
const RAW_BODY_MAX = 64 * 1024;
const RAW_RESPONSE_MAX = 2 * 1024 * 1024;
const MAX_PATH_LENGTH = 300;
const RAW_TEXT_MAX = 2000;

type RawFailure = Extract<RawResult, { code: string }>;
type PreparedRequest = {
  httpRequest: OutgoingRequest;
  identity: SendOptions['identity'];
  task: string;
  timeout: number;
};

/** Never throws: every failure is an answer with `error` and `code`. */
export async function terminalRawRequest(request?: unknown): Promise<RawResult> {
  let prepared: PreparedRequest | RawFailure;
  try {
    prepared = prepareRequest(isRecord(request) ? request : {});
  } catch (error) {
    // Use this code only here: for the page it means that the request was not sent.
    return { error: errorText(error), code: 'EEXCEPTION' };
  }
  return 'code' in prepared ? prepared : sendAndRead(prepared);
}

function prepareRequest(request: UnknownRecord): PreparedRequest | RawFailure {
  const ip = String(request.ip ?? '').trim();
  if (!_isLocalIPv4(ip)) return { error: BAD_IP, code: 'EBADIP' };
  const port = readPortNumber(request.port);
  if (!port) return { error: BAD_PORT, code: 'EBADPORT' };
  const protocol = String(request.protocol || 'http').toLowerCase();
  if (!['http', 'https'].includes(protocol)) return { error: 'Неизвестный протокол', code: 'EBADPROTO' };
  const method = String(request.method || 'POST').toUpperCase();
  if (!['POST', 'GET'].includes(method)) return { error: 'Неизвестный метод', code: 'EBADMETHOD' };
  const path = String(request.path || '/');
  if (!/^\/\S*$/.test(path) || path.length > MAX_PATH_LENGTH)
    return { error: 'Неверный путь', code: 'EBADPATH' };

  const requestBody = method === 'POST' ? (request.body ?? undefined) : undefined;
  const body =
    typeof requestBody === 'string' || requestBody === undefined ? requestBody : JSON.stringify(requestBody);
  const length = Buffer.byteLength(body ?? '');
  if (length > RAW_BODY_MAX) return { error: 'Слишком большой запрос', code: 'EBODYTOOBIG' };
  const headers = {
    Accept: 'application/json',
    ...(body !== undefined && { 'Content-Type': 'application/json', 'Content-Length': String(length) }),
  };
  return {
    httpRequest: { url: new URL(`${protocol}://${ip}:${port}${path}`), method, headers, body },
    identity: protocol === 'https' ? readClientCertificate(request) : undefined,
    task: isRecord(request.body) && typeof request.body.task === 'string' ? request.body.task : '-',
    timeout: limitTimeout(request.timeoutMs, RAW_TIMEOUT_DEFAULT, RAW_TIMEOUT_MAX),
  };
}

function readClientCertificate({ pfxBase64, passphrase }: UnknownRecord): SendOptions['identity'] {
  if (!pfxBase64) return undefined;
  const pfx = Buffer.from(String(pfxBase64), 'base64');
  return createSecureContext({ pfx, passphrase: passphrase ? String(passphrase) : undefined });
}

async function sendAndRead({ httpRequest, identity, task, timeout }: PreparedRequest): Promise<RawResult> {
  const prefix = `[term-raw:${httpRequest.url.hostname}]`;
  const started = performance.now();
  const elapsedTime = () => `${Math.round(performance.now() - started)}ms`;
  console.log(prefix, '→', httpRequest.method, httpRequest.url.href, `task=${task}`, `timeout=${timeout}`);
  const cancel = new AbortController();
  const deadline = setTimeout(() => cancel.abort(), timeout);
  let response: IncomingMessage | undefined;
  try {
    response = await sendRequest(httpRequest, { signal: cancel.signal, anyCertificate: true, identity });
    const text = await readLimitedText(response);
    if (text === null) return { error: 'Ответ терминала слишком большой', code: 'ERESPTOOBIG' };
    const status = response.statusCode ?? 0;
    const data = parseJson(text);
    const isJson = typeof data === 'object' && data !== null;
    const outcome = isJson ? `result=${resultCode(data as UnknownRecord)}` : `не JSON (${text.length} симв.)`;
    console.log(prefix, '←', `task=${task}`, `http=${status}`, outcome, elapsedTime());
    return isJson
      ? { ok: true, status, data }
      : { ok: true, status, data: null, raw: text.slice(0, RAW_TEXT_MAX) };
  } catch (failure) {
    if (cancel.signal.aborted) {
      console.error(prefix, `TIMEOUT task=${task}`, `${timeout}ms`);
      return { error: TIMED_OUT, code: 'ETIMEDOUT' };
    }
    const { code } = failure as NodeJS.ErrnoException;
    const error = [code, errorText(failure)].filter(Boolean).join(' ');
    console.error(prefix, `ERR task=${task}`, error, elapsedTime());
    return { error, code: code ?? (response ? 'ERESPONSE' : 'EREQUEST') };
  } finally {
    clearTimeout(deadline);
  }
}

/** Null if the answer is too long. Leaving the loop closes the connection. */
async function readLimitedText(response: IncomingMessage): Promise<string | null> {
  const chunks: Buffer[] = [];
  let length = 0;
  for await (const chunk of response) {
    length += chunk.length;
    if (length > RAW_RESPONSE_MAX) return null;
    chunks.push(chunk);
  }
  return Buffer.concat(chunks).toString('utf8');
}

const resultCode = (answer: UnknownRecord) => (isRecord(answer.data) ? answer.data : answer).result ?? '-';
