import { once } from 'node:events';
import tls from 'node:tls';
import { Worker } from 'node:worker_threads';

/** Nobody whom we know vouches for the server. It has not been sent anything then. */
const UNKNOWN_ISSUER_CODES = [
  'UNABLE_TO_GET_ISSUER_CERT_LOCALLY',
  'UNABLE_TO_GET_ISSUER_CERT',
  'UNABLE_TO_VERIFY_LEAF_SIGNATURE',
  'SELF_SIGNED_CERT_IN_CHAIN',
  'DEPTH_ZERO_SELF_SIGNED_CERT',
];

/** The store can be large, and reading it would hold up everybody else. */
const READER_SCRIPT = `const { getCACertificates } = require('node:tls');
  require('node:worker_threads').parentPort.postMessage(getCACertificates('system'));`;

let readingRoots: Promise<void> | undefined;
let areRootsRead = false;

async function readSystemRoots(): Promise<void> {
  const [system] = await once(new Worker(READER_SCRIPT, { eval: true }), 'message');
  tls.setDefaultCACertificates([...new Set([...tls.getCACertificates('default'), ...system])]);
}

/**
 * Node.js knows the public roots alone, the window also those of the system: that of an antivirus that opens HTTPS,
 * or of the shop itself. A till that needs one learns them at its first refusal, and no other till waits for them.
 */
export async function retryWithSystemRoots<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
  const hadSystemRoots = areRootsRead;
  try {
    return await ask();
  } catch (error) {
    if (hadSystemRoots || !UNKNOWN_ISSUER_CODES.includes((error as NodeJS.ErrnoException).code ?? ''))
      throw error;
    readingRoots ??= readSystemRoots().catch((reason) =>
      console.error('Хранилище сертификатов системы:', reason),
    );
    await readingRoots;
    areRootsRead = true;
    return ask();
  }
}
