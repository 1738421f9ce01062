/** The messages between the host and the database's worker thread. */
export type MessageToWorker =
  | { type: 'rpc'; id: number; method: string; args: unknown[] }
  /** A part of a long list. All parts are sent before the call that has this list as an argument. */
  | { type: 'rpc-slice'; id: number; arg: number; slice: Uint8Array };

export type MessageFromWorker =
  | { type: 'ready' }
  | { type: 'init-error'; error: string }
  | { type: 'rpc-result'; id: number; result?: unknown; slices?: Uint8Array[]; error?: undefined }
  | { type: 'rpc-result'; id: number; error: { message: string; stack?: string } };
