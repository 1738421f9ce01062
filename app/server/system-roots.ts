import { once } from 'node:events';
import tls from 'node:tls';
import { Worker } from 'node:worker_threads';

/** The errors for a certificate whose issuer is unknown. In this case nothing was sent to the server yet. */
const UNKNOWN_ISSUER_CODES = [
  'UNABLE_TO_GET_ISSUER_CERT_LOCALLY',
  'UNABLE_TO_GET_ISSUER_CERT',
  'UNABLE_TO_VERIFY_LEAF_SIGNATURE',
  'SELF_SIGNED_CERT_IN_CHAIN',
  'DEPTH_ZERO_SELF_SIGNED_CERT',
];

/**
 * Runs in its own thread, because the system can have many certificates, and reading them would block the
 * host.
 */
const READER_SCRIPT = `const { getCACertificates } = require('node:tls');
  require('node:worker_threads').parentPort.postMessage(getCACertificates('system'));`;

let readingRoots: Promise<void> | undefined;
let areRootsRead = false;

async function trustSystemRoots(): Promise<void> {
  const [system] = await once(new Worker(READER_SCRIPT, { eval: true }), 'message');
  tls.setDefaultCACertificates([...new Set([...tls.getCACertificates('default'), ...system])]);
}

/**
 * Calls `ask` again with the system's root certificates if the server's certificate has an unknown issuer.
 * Node.js knows only the public roots. The browser also trusts the system's roots, for example that of an
 * antivirus program or of the shop. They are read after the first refusal, so a till that does not need them
 * never waits for them.
 */
export async function retryWithSystemRoots<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
  const hadSystemRoots = areRootsRead;
  try {
    return await ask();
  } catch (error) {
    if (hadSystemRoots || !UNKNOWN_ISSUER_CODES.includes((error as NodeJS.ErrnoException).code ?? ''))
      throw error;
    readingRoots ??= trustSystemRoots().catch((reason) =>
      console.error('Хранилище сертификатов системы:', reason),
    );
    await readingRoots;
    areRootsRead = true;
    return ask();
  }
}
