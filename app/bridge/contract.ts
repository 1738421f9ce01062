import { displayRequests } from '../devices/display/bridge.ts';
import { scannerPushes, scannerRequests } from '../devices/scanner/bridge.ts';
import { terminalRequests } from '../devices/terminals/bridge.ts';
import { linkPushes, linkRequests } from '../link/bridge.ts';
import { localDataRequests } from '../local-data/bridge.ts';
import { printPushes, printRequests } from '../printing/bridge.ts';
import { sessionRequests } from '../session/bridge.ts';
import { shellPushes, shellRequests } from '../shell/bridge.ts';
import { syncPushes, syncRequests } from '../sync/bridge.ts';
import { updatePushes, updateRequests } from '../updates/bridge.ts';
import { type BridgeObject, type CallOf, mergeDeclarations, type PayloadOf } from './declare.ts';

// Each folder declares its requests and events in its own `bridge.ts`. The pages import the types of these
// files, so the files use nothing from Node.js.

/** Every request that a page can send, by its name. */
export const requests = mergeDeclarations(
  shellRequests,
  sessionRequests,
  linkRequests,
  localDataRequests,
  syncRequests,
  printRequests,
  displayRequests,
  scannerRequests,
  terminalRequests,
  updateRequests,
);
type Requests = typeof requests;

/** Every event that the host can push to the page shown in the main window. */
export const pushes = mergeDeclarations(
  shellPushes,
  linkPushes,
  syncPushes,
  printPushes,
  scannerPushes,
  updatePushes,
);
type Pushes = typeof pushes;

export type RequestName = keyof Requests;
export type PushName = keyof Pushes;
export type PushPayload<Name extends PushName> = PayloadOf<Pushes[Name]>;

/** The handlers that a module registers for its requests. A handler returns the answer or a promise of it. */
export type RequestHandlers = {
  [Name in RequestName]?: CallOf<Requests[Name]> extends (...args: infer Args) => infer Answer
    ? (...args: Args) => Answer | Promise<Answer>
    : never;
};

/** `window.DesktopBridge` of each page in the main window. Missing if a page runs in an ordinary browser. */
export type DesktopBridge = BridgeObject<Requests, Pushes>;
