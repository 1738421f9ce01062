/** One request of a page to the host. `_call` exists for the type checker alone. */
export interface RequestDeclaration<Call> {
  /** Where the method lies on the page's object, if that does not follow from the request's name. */
  readonly path?: string;
  /** Sent in place of arguments that the page left out. */
  readonly defaults?: readonly unknown[];
  readonly _call?: Call;
}

/** One event that the host pushes to the page. */
export interface PushDeclaration<Payload> {
  readonly path?: string;
  /** A later listener replaces the earlier one instead of joining it. */
  readonly single?: true;
  readonly _payload?: Payload;
}

type WithPath<Declaration, Path extends string | undefined> = Declaration &
  (Path extends string ? { readonly path: Path } : object);

/** `'set-zoom': ask<(factor: number) => IpcResult>()` becomes the page's method `setZoom`. */
export function declareRequest<Call>(defaults?: readonly unknown[]): RequestDeclaration<Call> {
  return defaults ? { defaults } : {};
}

/** `'fullscreen-changed': push<boolean>()` becomes the page's method `onFullscreenChanged`. */
export function declarePush<Payload>(): PushDeclaration<Payload> {
  return {};
}

/** Gives a request or event a place of its own: `at('printer.onQueueProblem', push<QueueProblem>())`. */
export function withPath<Path extends string, Declaration extends object>(
  path: Path,
  declaration: Declaration,
): WithPath<Declaration, Path> {
  return { ...declaration, path } as unknown as WithPath<Declaration, Path>;
}

type Merged<Parts> = Parts extends [infer First, ...infer Rest] ? First & Merged<Rest> : unknown;

/** Several lists of declarations as one; a name that two of them claim would silently lose one. */
export function mergeDeclarations<Parts extends object[]>(...parts: Parts): Merged<Parts> {
  const merged: Record<string, unknown> = {};
  for (const [name, declaration] of parts.flatMap((part) => Object.entries(part))) {
    if (name in merged) throw new Error(`"${name}" is declared twice on the bridge`);
    merged[name] = declaration;
  }
  return merged as Merged<Parts>;
}

type CamelCase<Text extends string> = Text extends `${infer Head}-${infer Tail}`
  ? `${Head}${Capitalize<CamelCase<Tail>>}`
  : Text;

type PathOf<Name extends string, Declaration, IsPush extends boolean> = Declaration extends {
  path: infer Path extends string;
}
  ? Path
  : Name extends `${infer Group}:${infer Rest}`
    ? `${CamelCase<Group>}.${IsPush extends true ? `on${Capitalize<CamelCase<Rest>>}` : CamelCase<Rest>}`
    : IsPush extends true
      ? `on${Capitalize<CamelCase<Name>>}`
      : CamelCase<Name>;

export type CallOf<Declaration> = Declaration extends RequestDeclaration<infer Call> ? Call : never;
export type PayloadOf<Declaration> = Declaration extends PushDeclaration<infer Payload> ? Payload : never;

type PageMethod<Call> = Call extends (...args: infer Args) => infer Answer
  ? (...args: Args) => Promise<Awaited<Answer>>
  : never;

type MethodsByPath<Requests, Pushes> = {
  [Name in keyof Requests & string as PathOf<Name, Requests[Name], false>]: PageMethod<
    CallOf<Requests[Name]>
  >;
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
export type BridgeObject<Requests, Pushes, All = MethodsByPath<Requests, Pushes>> = {
  [Path in keyof All as Path extends `${string}.${string}` ? never : Path]?: All[Path];
} & {
  [Group in GroupOf<keyof All>]?: {
    [Path in keyof All as Path extends `${Group}.${infer Own}` ? Own : never]?: All[Path];
  };
};

function toCamelCase(text: string): string {
  return text.replace(/-(.)/g, (_, letter: string) => letter.toUpperCase());
}

/** Where a request or event lies on the page's object: `print:escpos-get` → `print.escposGet`. */
export function pathOf(name: string, declaration: { path?: string }, isPush: boolean): string {
  if (declaration.path) return declaration.path;
  const colonIndex = name.indexOf(':');
  const ownName = toCamelCase(name.slice(colonIndex + 1));
  const method = isPush ? `on${ownName[0]?.toUpperCase()}${ownName.slice(1)}` : ownName;
  return colonIndex < 0 ? method : `${toCamelCase(name.slice(0, colonIndex))}.${method}`;
}
