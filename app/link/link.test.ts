/*
 * Tests the link against a real HTTP server on this computer, so redirects, broken bodies and
 * time-outs pass through the real client. Before each test a new host is created and its settings
 * are pointed at the server. A test then sets `answerRequest`, runs probes through `link` or a
 * page's handlers, and checks the pushes, the settings and the state. These variables are shared
 * by the whole module, so the tests must run one after another.
 */
import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { Link } from '../host.ts';
import { ALLOWED_SERVER_HOSTS } from '../records/servers.ts';
import { fakeHost } from './fake-host.ts';
import { acceptedServerUrl } from './server-move.ts';

type Listener = (request: IncomingMessage, response: ServerResponse) => void;

/**
 * `fields` comes after `success: true` and can override it, as `{ success: 1 }` does below.
 */
const answerSuccess =
  (fields: object = {}): Listener =>
  (_, response) =>
    response.end(JSON.stringify({ success: true, ...fields }));
/**
 * The body is valid JSON, so this counts as 'denied' and not as 'not_json'.
 */
const answerRefusal: Listener = (_, response) => response.writeHead(401).end('{"success":false}');

let host: ReturnType<typeof fakeHost>;
let link: Link;
/** How the server answers at the moment, and what it was asked. */
let answerRequest: Listener;
let receivedQuestions: unknown[];
/**
 * The arrow function looks up `answerRequest` at each request, so a test can change the answer
 * between two probes.
 */
const server = createServer((request, response) => answerRequest(request, response));

beforeEach(async () => {
  for (const level of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
  // Port 0 lets the system choose a free port. It is known only after 'listening', which is why
  // the address is read after the wait.
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  host = fakeHost();
  const server_url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  host.config.save({ ...host.config.load(), server_url });
  // Saving the address above went through the recorded `save`. Clearing it leaves just the calls
  // made by the test.
  host.config.save.mockClear();
  link = host.link;
  receivedQuestions = [];
  answerRequest = answerSuccess();
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  server.close();
  // `close` ends idle connections at most and waits for the others. The time-out case leaves a
  // request unanswered, so its connection may have to be cut here.
  server.closeAllConnections();
});

describe('a probe', () => {
  it('a probe sends the shop, its token and the register', async () => {
    answerRequest = async (request, response) => {
      receivedQuestions.push(request.url, await json(request));
      answerSuccess()(request, response);
    };
    expect(await link.checkConnection()).toBe(true);
    // The shop and token come from `fakeHost`. The till has no register yet, and the field must
    // arrive as null, not be left out.
    const body = { shop_code: 'corner', token: 'secret', app_version: '3.1.4', cash_register_id: null };
    expect(receivedQuestions).toEqual(['/api/cashier-app/connect', body]);
  });

  it('a probe follows a redirect with its whole body', async () => {
    answerRequest = async (request, response) => {
      // Status 308 keeps the method and the body. The second request succeeds only if the token
      // arrives with it, so a redirect that lost the body would fail the test.
      if (request.url !== '/moved') response.writeHead(308, { Location: '/moved' }).end();
      else
        response.end(
          JSON.stringify({ success: ((await json(request)) as { token?: string }).token === 'secret' }),
        );
    };
    expect(await link.checkConnection()).toBe(true);
  });

  // Each row pairs the expected kind of failure with a server that causes it.
  it.each<[string, Listener]>([
    ['not_json', (_, response) => response.writeHead(502).end('<html>Bad gateway</html>')],
    ['denied', answerRefusal],
    ['denied', answerSuccess({ success: 1 })],
    ['net_error', (request) => request.destroy()],
    [
      'net_error',
      (_, response) => {
        // The server promises 500 bytes, sends 16 and cuts the connection. Those 16 are valid
        // JSON, so a client that ignored the length would take this for a good answer.
        response.writeHead(200, { 'Content-Length': 500 });
        response.write('{"success":true}', () => response.destroy());
      },
    ],
    ['timeout', () => {}],
  ])('the till goes offline with the third failed probe: %s', async (probe, listener) => {
    // Two refusals bring the till to one failure before offline. The listener of the row then
    // supplies the third, so the pushed `probe` must describe the last failure and not the earlier
    // ones.
    answerRequest = answerRefusal;
    await link.runConnProbe();
    await link.runConnProbe();
    expect(host.state.isOnline).toBe(true);
    answerRequest = listener;
    expect(await link.runConnProbe()).toEqual({ ok: false, wasOnline: true, transition: 'offline' });
    expect(host.pushed('online-status-changed')).toEqual([{ online: false, lastSync: null, probe }]);

    answerRequest = answerSuccess();
    for (let votes = 0; votes < 3; votes++) await link.runConnProbe();
    // The message is polled for, so it may come after `runConnProbe` has returned.
    await expect.poll(() => host.pushed('online-status-changed')[1]).toMatchObject({ online: true });
  });

  it('a till that is not paired with a server sends no probe', async () => {
    // The server keeps listening, so a request sent by mistake would be recorded.
    host.config.save({ ...host.config.load(), server_url: '' });
    answerRequest = () => receivedQuestions.push('anything');
    expect(await link.checkConnection()).toBe(false);
    expect(receivedQuestions).toEqual([]);
  });
});

describe('a good answer', () => {
  it('a good probe saves the shop’s rules, and keeps what a page has saved in the meantime', async () => {
    answerRequest = (request, response) => {
      // This plays the page: it saves while the probe waits for its answer, after the probe has
      // loaded the settings and before it saves its own changes.
      host.config.save({ ...host.config.load(), scanner_port: 'COM3' });
      answerSuccess({ store_id: 4, universal_product_id: null, debt_sales_enabled: true })(request, response);
    };
    await link.checkConnection();
    expect(host.config.load()).toMatchObject({
      store_id: 4,
      universal_product_id: null,
      scanner_port: 'COM3',
    });
    expect(host.state.currentStoreId).toBe(4);

    // The same values again, and one field left out, are no change, so nothing may be saved.
    answerRequest = answerSuccess({ store_id: 4, universal_product_id: null });
    host.config.save.mockClear();
    await link.checkConnection();
    expect(host.config.save).not.toHaveBeenCalled();
  });

  it('a probe stays good even if the database or another step fails', async () => {
    // Two steps fail in different ways, one by throwing at once and one by a rejected promise. The
    // step after them must still run, and its null is stored as false.
    host.sync.applySyncParams.mockImplementation(() => {
      throw new Error('broken');
    });
    host.database.setLoyaltySettings.mockRejectedValue(new Error('worker restarts'));
    answerRequest = answerSuccess({
      sync: { bundle: true },
      loyalty: { enabled: true },
      pos_block_sale_without_stock: null,
    });
    expect(await link.checkConnection()).toBe(true);
    expect(host.sync.applySyncParams).toHaveBeenCalledWith({ bundle: true });
    expect(host.database.setLoyaltySettings).toHaveBeenCalledWith({ enabled: true });
    expect(host.database.setPosBlockSaleWithoutStock).toHaveBeenCalledWith(false);
  });

  it('the page gets the version signature from the server if it is valid', async () => {
    // Empty, one character too long, and not a text: these three are dropped. The last has exactly
    // the longest allowed length.
    for (const pos_sig of ['', 'x'.repeat(65), 7, 'x'.repeat(64)]) {
      answerRequest = answerSuccess({ pos_sig });
      await link.checkConnection();
    }
    expect(host.pushed('pos-ver')).toEqual([{ sig: 'x'.repeat(64) }]);
  });

  it('the server can move the till to another address of the platform', async () => {
    const server_url = `https://${ALLOWED_SERVER_HOSTS[0]}`;
    // The slashes at the end must be gone in the saved address.
    answerRequest = answerSuccess({ server_url: `${server_url}//` });
    await link.checkConnection();
    expect(host.config.load().server_url).toBe(server_url);
    const details = { to: ALLOWED_SERVER_HOSTS[0], source: 'connect' };
    expect(host.pushed('pos-debug-event')).toEqual([{ event_type: 'pos.domain.migrated', details }]);
  });

  // Right host without encryption, right host on another port, right host merely as the user name
  // before the @, a foreign host, and values that are no address at all.
  it.each([
    `http://${ALLOWED_SERVER_HOSTS[0]}`,
    `https://${ALLOWED_SERVER_HOSTS[0]}:8443`,
    `https://${ALLOWED_SERVER_HOSTS[0]}@forged.example`,
    'https://forged.example',
    'nonsense',
    '',
    7,
  ])('the server can not move the till to %s', (sent) => {
    expect(acceptedServerUrl(sent, '')).toBeNull();
  });
});

describe('requests of a page', () => {
  it('while the till starts, a single probe decides whether it is online', async () => {
    answerRequest = answerRefusal;
    // No till page is open yet, so one probe is enough in either direction and nothing is pushed.
    expect(await host.handlers['check-connection']()).toEqual({ online: false });
    expect(host.state.isOnline).toBe(false);
    expect(host.pushed('online-status-changed')).toEqual([]);
    answerRequest = answerSuccess();
    expect(await host.handlers['check-connection']()).toEqual({ online: true });
  });

  it.each(['https://shop.example/pos', 'file:///till/pos_offline/pos_offline.html'])(
    'a single failed probe for %s does not take the till offline',
    async (url) => {
      host.page.url = url;
      answerRequest = answerRefusal;
      // `online` is the result of this one probe. `main_online` is the till's state, which a
      // single failure leaves unchanged.
      expect(await host.handlers['check-connection']()).toEqual({ online: false, main_online: true });
    },
  );

  it('the page sees the till offline while a tester has switched it offline', async () => {
    host.page.url = 'https://shop.example/pos';
    expect(host.handlers['toggle-force-offline']()).toEqual({ forceOffline: true, online: false });
    expect(host.handlers['get-online-status']()).toEqual({ online: false });
    // The server does answer, so the probe is good, but the forced switch keeps `main_online`
    // false.
    expect(await host.handlers['check-connection']()).toEqual({ online: true, main_online: false });
    host.handlers['toggle-force-offline']();
    // Each switch pushes one message, and the probe between them adds none.
    expect(host.pushed('online-status-changed')).toEqual([
      { online: false, forced: true },
      { online: true, forced: false },
    ]);
  });

  it('a page that got no answer can start a probe, but not too often', async () => {
    // Only the clock is fake. The requests are real.
    vi.useFakeTimers({ toFake: ['performance'] });
    // Moves the clock, reports a doubt, and runs the probe itself if one was granted. The clock
    // moves on after a refusal too, so the waits add up.
    const reportDoubt = async (laterMs: number) => {
      vi.advanceTimersByTime(laterMs);
      const { probed } = await host.handlers['conn-doubt']('scan');
      if (probed) await link.runConnProbe();
      return probed;
    };
    // Pages may not ask for probes by default. The next good answer turns this on.
    expect(await reportDoubt(0)).toBe(false);
    answerRequest = answerSuccess({ conn: { doubt_probe: true } });
    await link.runConnProbe();
    // At 1,999 ms after the last probe the request is refused, and at 2,000 ms it is granted.
    expect(await reportDoubt(1_999)).toBe(false);
    expect(await reportDoubt(1)).toBe(true);
    // After a granted request the next one must wait longer: refused at 19,999 ms, granted at
    // 20,000 ms.
    expect(await reportDoubt(19_999)).toBe(false);
    answerRequest = answerRefusal;
    expect(await reportDoubt(1)).toBe(true);
    // The last probe was refused by the server. In that state a page gets no extra probe, even
    // after a minute.
    expect(await reportDoubt(60_000)).toBe(false);
  });
});
