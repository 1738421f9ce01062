import type { ServerAnswer } from '../host.ts';

/** Whether the server has done what it was asked for. */
export function isSuccess(answer: ServerAnswer): boolean {
  return answer.success === true;
}

/** Whether the body was not JSON, but for example empty, or the error page of a proxy. */
export function isNotJson(answer: ServerAnswer): boolean {
  return typeof answer.raw === 'string';
}

/** The HTTP status of any answer; 0 when it has none. */
export function httpStatus(answer: ServerAnswer): number {
  return answer.__httpStatus ?? (isNotJson(answer) ? answer.statusCode : 0);
}

/** Returns the parsed body, or `raw` and `statusCode` if the body is not JSON. */
export function parseAnswer(status: number, body: string): ServerAnswer {
  try {
    const value = JSON.parse(body);
    // Callers read fields of the answer without a check, so it must not be null.
    if (value !== null) return addHiddenStatus(value, status);
  } catch {
    // Only an error page is safe to log: other texts can hold data of the shop.
    const isPage = /^\s*<(!doctype|html)/i.test(body);
    const shown = isPage ? body.slice(0, 200) : `status ${status}, length ${body.length}`;
    console.error('httpRequest: failed to parse JSON, raw:', shown);
  }
  return { raw: body, statusCode: status };
}

/**
 * Adds the HTTP status as a hidden field. So the status is not sent to pages, and is not listed with the
 * server's own fields.
 */
export function addHiddenStatus(value: unknown, status: number): ServerAnswer {
  if (typeof value === 'object' && value !== null) {
    Object.defineProperty(value, '__httpStatus', { value: status, enumerable: false });
  }
  return value as ServerAnswer;
}
