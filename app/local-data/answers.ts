import { errorText, type IpcResult, type ListResult, type SingleResult } from '../records/result.ts';

/**
 * If `work` fails, returns the error's text with `emptyFields`. So the page gets an answer in the usual form.
 */
export async function withErrorAnswer<Answer extends IpcResult, Rest extends object>(
  work: () => Promise<Answer>,
  emptyFields?: Rest,
): Promise<Answer | (IpcResult & Rest)> {
  try {
    return await work();
  } catch (error) {
    return { success: false, error: errorText(error), ...(emptyFields as Rest) };
  }
}

export function listAnswer<Key extends string, Row>(
  key: Key,
  read: () => Promise<Row[]>,
): Promise<ListResult<Key, Row>> {
  const toAnswer = (rows: Row[]) => ({ success: true, [key]: rows }) as ListResult<Key, Row>;
  return withErrorAnswer(async () => toAnswer(await read()), { [key]: [] } as unknown as Record<Key, Row[]>);
}

export function singleAnswer<Key extends string, Row>(
  key: Key,
  read: () => Promise<Row | null>,
): Promise<SingleResult<Key, Row>> {
  const toAnswer = (row: Row | null) => ({ success: true, [key]: row }) as SingleResult<Key, Row>;
  return withErrorAnswer(async () => toAnswer(await read()), { [key]: null } as unknown as Record<
    Key,
    Row | null
  >);
}

/** Returns what `read` gives, or the substitute if the database fails. */
export async function valueOrDefault<Value, Substitute>(
  read: () => Promise<Value>,
  substitute: Substitute,
): Promise<Value | Substitute> {
  try {
    return await read();
  } catch {
    return substitute;
  }
}
