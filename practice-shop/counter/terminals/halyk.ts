/**
 * A practice terminal of Halyk. It speaks JSON over HTTP, with one long request for each operation. It can be
 * asked about its last operation.
 */
import { createServer } from 'node:http';
import { formatDateTime } from '../../../app/renderer/pos/lib/format.ts';
import { jsonAnswer, readJsonBody } from '../../http.ts';
import { createTerminalOperations, type Deal } from './desk.ts';
import { createTerminalDevice } from './terminal-device.ts';
import { openTerminalPort } from './terminal-port.ts';

const TERMINAL_ID = '80001';

type Fields = Record<string, unknown>;

const refusal = (msg: string) => ({ result: '1', msg });
/**
 * Derived from the deal's number, so `findBills` can compute it again and no bill numbers need to
 * be stored.
 */
const billNumberOf = ({ number }: Deal) => `B-${number}`;

function paidAnswer({ kind, amount, number, way, at }: Deal): Fields {
  const operationName = kind === 'refund' ? 'REFUND' : 'PURCHASE';
  const time = new Date(at);
  // The `replace` shortens the year and cuts off the time, so "05.03.2025 14:07" becomes
  // "05.03.25", and the time is added again with seconds. `tagRRN` is the number that a later
  // refund must name.
  return {
    result: '0',
    status: 'Success',
    msg: 'Approved',
    channel: way === 'card' ? 5 : kind === 'refund' ? 8 : 7,
    tagRRN: number,
    amount: amount.toFixed(2),
    ...(way === 'card' && { cardNo: '4400********1234' }),
    dateTime: `${formatDateTime(time).replace(/\.\d\d(\d\d) .*/, '.$1')} ${time.toTimeString().slice(0, 8)}`,
    receiptInfo: `${operationName}\nAMOUNT: ${amount.toFixed(2)} KZT\nDate and time: ${formatDateTime(time)}\nNo ${number}`,
  };
}

/**
 * States that are absent here, such as "waiting" or "pin", get the plain "Pending" answer in
 * `dealAnswer`. "leave-qr" is a refusal that is also pending, because its bill can still be paid.
 */
const unpaidAnswers: Partial<Record<Deal['state'], Fields>> = {
  decline: refusal('Insufficient funds'),
  cancel: refusal('Cancelled by user'),
  'walk-away': refusal('Time out'),
  'bank-silent': refusal('No response from host'),
  'leave-qr': { ...refusal('QR'), status: 'Pending', channel: 7 },
};

function dealAnswer(deal: Deal): Fields {
  // Goes by the state, not the bill. If a bill is paid after "leave-qr", the state stays as it
  // was, so this answer remains pending with its `billNumber`, and only `findBills` shows the
  // payment.
  const isPaid = deal.state === 'card' || deal.state === 'qr';
  return {
    ...(isPaid ? paidAnswer(deal) : (unpaidAnswers[deal.state] ?? { result: '0', status: 'Pending' })),
    ...(deal.kind === 'payment' && { uniqueId: deal.tag }),
    ...(deal.kind === 'payment' && deal.bill && !isPaid && { billNumber: billNumberOf(deal) }),
  };
}

export async function createHalyk() {
  // Operation numbers begin with 8 here and with 7 at Kaspi, so the two can't coincide.
  const operations = createTerminalOperations(8);
  /**
   * Real terminals differ in these points. `without` has the names of fields that are left out of
   * every answer.
   */
  const manners = {
    wrapsInData: false,
    /**
     * The answer to a question about the last operation while another operation is running: with
     * `tellsOfRunning` the running operation, with `saysBusy` only "Busy", otherwise the previous operation.
     */
    tellsOfRunning: false,
    saysBusy: false,
    /** After a restart the terminal does not remember any operation. */
    forgets: false,
    without: [] as string[],
  };

  async function runOperation(kind: Deal['kind'], data: Fields): Promise<Fields> {
    const amount = Number(data.amount);
    const paymentNumber = kind === 'refund' ? String(data.tagRRN) : undefined;
    // Written as a negation so that NaN, from a missing or unreadable amount, is refused too.
    if (!(amount > 0)) return refusal('Bad amount');
    // Only the number 1 as `method` means QR. After a payment of 1000 and a refund of 700, another
    // refund of 400 is refused, because 1100 is more than 1000.
    if (paymentNumber && !operations.mayRefund(paymentNumber, amount, data.method === 1 ? 'qr' : 'card'))
      return refusal('Transaction not found');
    const deal = operations.begin(kind, amount, {
      tag: data.uniqueId as string | undefined,
      of: paymentNumber,
    });
    // There is no deal to take the id from, so the request's own `uniqueId` is sent back.
    if (!deal) return { ...refusal('Terminal busy'), uniqueId: data.uniqueId };
    // Holds the HTTP request open until the customer acts or the waiting time runs out. `act` sets
    // the state and records the way of payment in one synchronous run, so both are final when this
    // continues.
    await deal.ended;
    return dealAnswer(deal);
  }

  function lastOperation(): Fields {
    if (manners.saysBusy && operations.running()) return refusal('Busy');
    const isReported = (deal: Deal) =>
      deal.state !== 'lost' && (manners.tellsOfRunning || deal !== operations.running());
    // With a paid deal A and a running deal B, the answer is normally A, and with `tellsOfRunning`
    // it is B as pending. A lost deal is skipped, so the one before it is reported.
    const deal = (manners.forgets ? operations.sinceStart() : operations.deals).findLast(isReported);
    return deal ? dealAnswer(deal) : refusal('No operation');
  }

  function cancelOperation(): Fields {
    const deal = operations.running();
    // Once the customer is entering the PIN, the till can no longer cancel.
    if (!deal || deal.state === 'pin') return refusal('Nothing to cancel');
    // This also ends the long request of the operation, which then answers "Cancelled by user".
    operations.act('cancel');
    return { result: '0' };
  }

  function findBills({ billNumber }: Fields): Fields {
    const qrList = operations.deals
      .filter((deal) => deal.bill && billNumberOf(deal) === billNumber)
      .map(({ bill, number }) => ({ billNumber, status: bill, ...(bill === 'PAID' && { tagRRN: number }) }));
    // An unknown bill gives an empty list with result "0", not a refusal.
    return { result: '0', qrList };
  }

  const taskHandlers = new Map<string, (data: Fields) => Fields | Promise<Fields>>([
    ['echo', () => ({ result: '0', terminalId: TERMINAL_ID })],
    ['purchase', (data) => runOperation('payment', data)],
    ['refund', (data) => runOperation('refund', data)],
    ['preResp', lastOperation],
    ['cancel', cancelOperation],
    ['getSpecialQR', findBills],
  ]);

  // The task name serves as the path, so faults can be set for one task. Fields in `without` are
  // removed before the wrapping, so `data` itself can't be left out.
  const terminalPort = await openTerminalPort(createServer(), async (request) => {
    const { task, data = {} } = await readJsonBody(request);
    const handle = async () => {
      const fullAnswer = (await taskHandlers.get(String(task))?.(data as Fields)) ?? refusal('Unknown task');
      const sentFields = Object.fromEntries(
        Object.entries(fullAnswer).filter(([field]) => !manners.without.includes(field)),
      );
      return jsonAnswer(manners.wrapsInData ? { data: sentFields } : sentFields);
    };
    return { path: String(task), handle };
  });

  return {
    ...createTerminalDevice('Halyk', operations, terminalPort, ['purchase', 'refund']),
    terminalId: TERMINAL_ID,
    manners,
  };
}
