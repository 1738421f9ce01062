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

// Each room declares its part in its own `bridge.ts`. The pages read those types, so they name nothing of Node.js.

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

/** What a module registers: its part of the requests, answered at once or by a promise. */
export type RequestHandlers = {
  [Name in RequestName]?: CallOf<Requests[Name]> extends (...args: infer Args) => infer Answer
    ? (...args: Args) => Answer | Promise<Answer>
    : never;
};

/** `window.DesktopBridge` of every page in the main window; absent in the browser edition. */
export type DesktopBridge = BridgeObject<Requests, Pushes>;
