/** One request of a page to the host. `_call` exists for the type checker alone. */
export interface Request<Call> {
  /** Where the method lies on the page's object, if that does not follow from the request's name. */
  readonly path?: string;
  /** Sent in place of arguments that the page left out. */
  readonly defaults?: readonly unknown[];
  readonly _call?: Call;
}

/** One event that the host pushes to the page. */
export interface Push<Payload> {
  readonly path?: string;
  /** A later listener replaces the earlier one instead of joining it. */
  readonly single?: true;
  readonly _payload?: Payload;
}

type Kept<How, Path extends string | undefined> = How &
  (Path extends string ? { readonly path: Path } : object);

/** `'set-zoom': ask<(factor: number) => IpcResult>()` becomes the page's method `setZoom`. */
export function ask<Call>(defaults?: readonly unknown[]): Request<Call> {
  return defaults ? { defaults } : {};
}

/** `'fullscreen-changed': push<boolean>()` becomes the page's method `onFullscreenChanged`. */
export function push<Payload>(): Push<Payload> {
  return {};
}

/** Gives a request or event a place of its own: `at('printer.onQueueProblem', push<QueueProblem>())`. */
export function at<Path extends string, How extends object>(path: Path, how: How): Kept<How, Path> {
  return { ...how, path } as unknown as Kept<How, Path>;
}

type Joined<Parts> = Parts extends [infer First, ...infer Rest] ? First & Joined<Rest> : unknown;

/** Several lists of declarations as one; a name that two of them claim would silently lose one. */
export function join<Parts extends object[]>(...parts: Parts): Joined<Parts> {
  const all: Record<string, unknown> = {};
  for (const [name, how] of parts.flatMap((part) => Object.entries(part))) {
    if (name in all) throw new Error(`"${name}" is declared twice on the bridge`);
    all[name] = how;
  }
  return all as Joined<Parts>;
}

type Camel<Text extends string> = Text extends `${infer Head}-${infer Tail}`
  ? `${Head}${Capitalize<Camel<Tail>>}`
  : Text;

type PathOf<Name extends string, How, Listens extends boolean> = How extends {
  path: infer Path extends string;
}
  ? Path
  : Name extends `${infer Group}:${infer Rest}`
    ? `${Camel<Group>}.${Listens extends true ? `on${Capitalize<Camel<Rest>>}` : Camel<Rest>}`
    : Listens extends true
      ? `on${Capitalize<Camel<Name>>}`
      : Camel<Name>;

export type CallOf<How> = How extends Request<infer Call> ? Call : never;
export type PayloadOf<How> = How extends Push<infer Payload> ? Payload : never;

type Method<Call> = Call extends (...args: infer Args) => infer Answer
  ? (...args: Args) => Promise<Awaited<Answer>>
  : never;

type Flat<Requests, Pushes> = {
  [Name in keyof Requests & string as PathOf<Name, Requests[Name], false>]: Method<CallOf<Requests[Name]>>;
} & {
  [Name in keyof Pushes & string as PathOf<Name, Pushes[Name], true>]: (
    callback: (payload: PayloadOf<Pushes[Name]>) => void,
  ) => void;
};

type GroupOf<Path> = Path extends `${infer Group}.${string}` ? Group : never;

/**
 * The page's object. Every method is optional: a page may run on a host that does not have it yet, and
 * tests for each one before use.
 */
export type BridgeObject<Requests, Pushes, All = Flat<Requests, Pushes>> = {
  [Path in keyof All as Path extends `${string}.${string}` ? never : Path]?: All[Path];
} & {
  [Group in GroupOf<keyof All>]?: {
    [Path in keyof All as Path extends `${Group}.${infer Own}` ? Own : never]?: All[Path];
  };
};

function camel(text: string): string {
  return text.replace(/-(.)/g, (_, letter: string) => letter.toUpperCase());
}

/** Where a request or event lies on the page's object: `print:escpos-get` → `print.escposGet`. */
export function pathOf(name: string, how: { path?: string }, listens: boolean): string {
  if (how.path) return how.path;
  const colon = name.indexOf(':');
  const own = camel(name.slice(colon + 1));
  const method = listens ? `on${own[0]?.toUpperCase()}${own.slice(1)}` : own;
  return colon < 0 ? method : `${camel(name.slice(0, colon))}.${method}`;
}
