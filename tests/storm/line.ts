/*
 * Forwards TCP traffic between the till and the shop through a local port. Both directions share
 * `sockets` and `isCut`: cutting destroys every open socket and turns new connections away until
 * `mend`.
 */
import { type AddressInfo, createConnection, createServer, type Socket } from 'node:net';

/** The connection between the till and its shop. It forwards everything until it is cut. */
export async function createLine(shopPort: number) {
  const sockets = new Set<Socket>();
  let isCut = false;
  let uploadSeen = Promise.withResolvers<void>();

  const server = createServer((till) => {
    if (isCut) {
      till.destroy();
      return;
    }
    const shop = createConnection(shopPort, '127.0.0.1');
    till.on('data', (sent) => {
      if (!sent.includes('/cashier-app/sync-')) return;
      uploadSeen.resolve();
      // A new promise each time, so that `nextUpload` does not resolve for an upload that has
      // already passed.
      uploadSeen = Promise.withResolvers();
    });
    for (const [one, other] of [
      [till, shop],
      [shop, till],
    ] as const) {
      sockets.add(one);
      one.pipe(other);
      // Without a listener, an 'error' event on a socket would end the process.
      one.on('error', () => other.destroy());
      one.on('close', () => {
        sockets.delete(one);
        other.destroy();
      });
    }
  });
  await new Promise<void>((done) => void server.listen(0, '127.0.0.1', done));

  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    /** Resolves when the till next begins to upload records. */
    nextUpload: () => uploadSeen.promise,
    cut() {
      isCut = true;
      for (const socket of sockets) socket.destroy();
    },
    mend() {
      // Destroyed sockets stay closed, so the till has to connect again.
      isCut = false;
    },
    close() {
      for (const socket of sockets) socket.destroy();
      server.close();
    },
  };
}
