/** What the host and the database's worker thread say to each other. */
export type ToWorker =
  /** The arguments at the places in `long` are lists that follow in slices. */
  | { type: 'rpc'; id: number; method: string; args: unknown[]; long?: number[] }
  | { type: 'rpc-slice'; id: number; arg: number; slice: Uint8Array | null };

export type FromWorker =
  | { type: 'ready' }
  | { type: 'init-error'; error: string }
  | { type: 'rpc-result'; id: number; result?: unknown; slices?: Uint8Array[]; error?: undefined }
  | { type: 'rpc-result'; id: number; error: { message: string; stack?: string } };
