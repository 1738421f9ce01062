/** A request that a page can send to the host. `_call` never has a value: only the compiler uses its type. */
export interface RequestDeclaration<Call> {
  /** The method's place on `DesktopBridge`. Only needed if it does not follow from the request's name. */
  readonly path?: string;
  /** Values for arguments that the page leaves out. */
  readonly defaults?: readonly unknown[];
  readonly _call?: Call;
}

/** An event that the host can push to the page. */
export interface PushDeclaration<Payload> {
  readonly path?: string;
  /** The event has only one listener: a new listener replaces the old one. */
  readonly single?: true;
  readonly _payload?: Payload;
}

type WithPath<Declaration, Path extends string | undefined> = Declaration &
  (Path extends string ? { readonly path: Path } : object);

/** `'set-zoom': declareRequest<(factor: number) => IpcResult>()` becomes the page's method `setZoom`. */
export function declareRequest<Call>(defaults?: readonly unknown[]): RequestDeclaration<Call> {
  return defaults ? { defaults } : {};
}

/** `'fullscreen-changed': declarePush<boolean>()` becomes the page's method `onFullscreenChanged`. */
export function declarePush<Payload>(): PushDeclaration<Payload> {
  return {};
}

/**
 * Gives a request or an event another place on `DesktopBridge` than its name says, for example
 * `withPath('printer.onQueueProblem', declarePush<QueueProblem>())`.
 */
export function withPath<Path extends string, Declaration extends object>(
  path: Path,
  declaration: Declaration,
): WithPath<Declaration, Path> {
  return { ...declaration, path } as unknown as WithPath<Declaration, Path>;
}

type Merged<Parts> = Parts extends [infer First, ...infer Rest] ? First & Merged<Rest> : unknown;

/**
 * Joins several lists of declarations. Throws if two of them have the same name, because one would get lost.
 */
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
 * The type of `DesktopBridge`. Every method is optional, because the page may run on an older host that does
 * not have the method yet. So a page checks that a method exists before it calls it.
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

/** The place of a request or an event on `DesktopBridge`: `print:escpos-get` → `print.escposGet`. */
export function pathOf(name: string, declaration: { path?: string }, isPush: boolean): string {
  if (declaration.path) return declaration.path;
  const colonIndex = name.indexOf(':');
  const ownName = toCamelCase(name.slice(colonIndex + 1));
  const method = isPush ? `on${ownName[0]?.toUpperCase()}${ownName.slice(1)}` : ownName;
  return colonIndex < 0 ? method : `${toCamelCase(name.slice(0, colonIndex))}.${method}`;
}
