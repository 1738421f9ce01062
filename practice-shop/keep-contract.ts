/** Checks that the till keeps to `contract.ts`, and makes the practice shop keep to it. */
import { contract } from './contract.ts';
import { Answer, type Call, createRouter, refuse } from './http.ts';

/** The fields of a record by name, each with its own fields. Null allows any value. */
type Fields = Map<string, Fields> | null;

interface Rules {
  query: Fields;
  sends?: Fields;
  reads?: Fields;
  asText?: true;
}

export function parseFields(text: string): Fields {
  if (text === '*') return null;
  const records = [new Map<string, Fields>()];
  let name = '';
  for (const [sign] of text.matchAll(/\w+|[()]/g)) {
    if (sign === ')') records.shift();
    else if (sign === '(') {
      records.unshift(new Map());
      records[1]!.set(name, records[0]!);
    } else {
      name = sign;
      records[0]!.set(name, null);
    }
  }
  return records[0]!;
}

function readContract(hasExtras: boolean): (method: string, path: string) => Rules | undefined {
  const parse = (text: string) => parseFields(hasExtras ? text : text.replace(/\+\w+/g, ''));
  const rules = Object.entries(contract).map(([request, { sends, reads, asText }]): [string, () => Rules] => {
    const [route, query = ''] = request.split('?') as [string, string?];
    const parsed = {
      query: parse(query),
      ...(sends !== undefined && { sends: parse(sends) }),
      ...(reads !== undefined && { reads: parse(reads) }),
      ...(asText && { asText }),
    };
    return [route, () => parsed];
  });
  const findRules = createRouter(Object.fromEntries(rules));
  return (method, path) => findRules(method, path)?.handler(null) as Rules | undefined;
}
const rulesOf = readContract(true);
const plainRulesOf = readContract(false);

/** Refuses a request that contains more than the contract names, or has the wrong content type. */
export function checkRequest(method: string, { path, headers, query, body }: Call): void {
  const rules = rulesOf(method, path);
  if (!rules) return;
  const type = headers['content-type']?.split(';')[0];
  const isJson = type === 'application/json' || (rules.asText && type === 'text/plain');
  // Some servers refuse an empty body with the content type of JSON. So only the requests with `sends: ''`
  // may have both.
  const isEmpty = !Number(headers['content-length']);
  const isTypeWrong = rules.sends === undefined ? type && isEmpty : !isJson;
  const unknown = [
    ...findUnknown(Object.fromEntries(query), rules.query),
    ...findUnknown(body, rules.sends === undefined ? new Map() : rules.sends),
  ];
  if (!isTypeWrong && !unknown.length) return;
  const why = isTypeWrong ? `Content-Type: ${type}` : `Неизвестные поля: ${unknown.join(', ')}`;
  // The till may not show the reason. So the log names it, too.
  console.error(`[practice-shop] ${method} ${path}: ${why}`);
  refuse(isTypeWrong ? 415 : 422, why);
}

function findUnknown(value: unknown, fields: Fields, at = ''): string[] {
  if (!fields || value === null || typeof value !== 'object') return [];
  if (Array.isArray(value)) return [...new Set(value.flatMap((entry) => findUnknown(entry, fields, at)))];
  return Object.entries(value).flatMap(([name, part]) =>
    fields.has(name) ? findUnknown(part, fields.get(name)!, `${at}${name}.`) : [at + name],
  );
}

/** Removes the extras from a request, because a server that does not know them ignores them. */
export function dropExtras<Asked extends Call>(method: string, call: Asked): Asked {
  const { sends } = plainRulesOf(method, call.path) ?? {};
  return sends ? { ...call, body: pickFields(call.body, sends) } : call;
}

/** Removes everything from an answer that the contract does not name. */
export function cutAnswer(method: string, path: string, answer: Answer, hasExtras: boolean): Answer {
  const rules = (hasExtras ? rulesOf : plainRulesOf)(method, path);
  if (!rules || !answer.headers['content-type']?.startsWith('application/json')) return answer;
  if (rules.reads === undefined) return new Answer(answer.status, '', {});
  return new Answer(
    answer.status,
    JSON.stringify(pickFields(JSON.parse(String(answer.body)), rules.reads)),
    answer.headers,
  );
}

export function pickFields(value: unknown, fields: Fields): unknown {
  if (!fields || value === null || typeof value !== 'object') return value;
  if (Array.isArray(value)) return value.map((entry) => pickFields(entry, fields));
  const kept = Object.entries(value).filter(([name]) => fields.has(name));
  return Object.fromEntries(kept.map(([name, part]) => [name, pickFields(part, fields.get(name)!)]));
}
