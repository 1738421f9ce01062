import type { ServerAnswer } from '../host.ts';

/** The server did what was asked. */
export function isSuccess(answer: ServerAnswer): boolean {
  return answer.success === true;
}

/** The body was no JSON: the error page of a proxy, a captive portal, an empty answer. */
export function isNotJson(answer: ServerAnswer): boolean {
  return typeof answer.raw === 'string';
}

/** The HTTP status of any answer; 0 when it has none. */
export function httpStatus(answer: ServerAnswer): number {
  return answer.__httpStatus ?? (isNotJson(answer) ? answer.statusCode : 0);
}

/** Makes the answer out of a response's body. */
export function parseAnswer(status: number, body: string): ServerAnswer {
  try {
    const value = JSON.parse(body);
    // Callers read fields of the answer at once, which a null would not survive.
    if (value !== null) return withStatus(value, status);
  } catch {
    // Only an error page is safe to log: other texts can hold data of the shop.
    const isPage = /^\s*<(!doctype|html)/i.test(body);
    const shown = isPage ? body.slice(0, 200) : `status ${status}, length ${body.length}`;
    console.error('httpRequest: failed to parse JSON, raw:', shown);
  }
  return { raw: body, statusCode: status };
}

/** Hidden in it, so that it neither travels to a page nor shows up among the server's own fields. */
export function withStatus(value: unknown, status: number): ServerAnswer {
  if (typeof value === 'object' && value !== null) {
    Object.defineProperty(value, '__httpStatus', { value: status, enumerable: false });
  }
  return value as ServerAnswer;
}
