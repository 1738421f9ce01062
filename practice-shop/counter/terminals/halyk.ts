/** A Halyk terminal: JSON over HTTP, one long request for each operation, and a memory of the last one. */
import { createServer } from 'node:http';
import { formatDateTime } from '../../../app/renderer/pos/lib/format.ts';
import { json, readBody } from '../../http.ts';
import { createDesk, type Deal } from './desk.ts';
import { asDevice } from './device.ts';
import { openLine } from './line.ts';

const TERMINAL_ID = '80001';

type Fields = Record<string, unknown>;

const no = (msg: string) => ({ result: '1', msg });
const billOf = ({ number }: Deal) => `B-${number}`;

function paid({ kind, amount, number, way, at }: Deal): Fields {
  const word = kind === 'refund' ? 'REFUND' : 'PURCHASE';
  const time = new Date(at);
  return {
    result: '0',
    status: 'Success',
    msg: 'Approved',
    channel: way === 'card' ? 5 : kind === 'refund' ? 8 : 7,
    tagRRN: number,
    amount: amount.toFixed(2),
    ...(way === 'card' && { cardNo: '4400********1234' }),
    dateTime: `${formatDateTime(time).replace(/\.\d\d(\d\d) .*/, '.$1')} ${time.toTimeString().slice(0, 8)}`,
    receiptInfo: `${word}\nAMOUNT: ${amount.toFixed(2)} KZT\nDate and time: ${formatDateTime(time)}\nNo ${number}`,
  };
}

const unpaid: Partial<Record<Deal['state'], Fields>> = {
  decline: no('Insufficient funds'),
  cancel: no('Cancelled by user'),
  'walk-away': no('Time out'),
  'bank-silent': no('No response from host'),
  'leave-qr': { ...no('QR'), status: 'Pending', channel: 7 },
};

function answerOf(deal: Deal): Fields {
  const isPaid = deal.state === 'card' || deal.state === 'qr';
  return {
    ...(isPaid ? paid(deal) : (unpaid[deal.state] ?? { result: '0', status: 'Pending' })),
    ...(deal.kind === 'payment' && { uniqueId: deal.tag }),
    ...(deal.kind === 'payment' && deal.bill && !isPaid && { billNumber: billOf(deal) }),
  };
}

export async function createHalyk() {
  const desk = createDesk(8);
  /** Real ones differ in these. `without` names fields that are left out of every answer. */
  const manners = {
    wrapsInData: false,
    /** What it says of its last operation while another runs: that one instead, or only "Busy". */
    tellsOfRunning: false,
    saysBusy: false,
    /** After a restart it knows of no operation. */
    forgets: false,
    without: [] as string[],
  };

  async function operate(kind: Deal['kind'], data: Fields): Promise<Fields> {
    const amount = Number(data.amount);
    const of = kind === 'refund' ? String(data.tagRRN) : undefined;
    if (!(amount > 0)) return no('Bad amount');
    if (of && !desk.mayRefund(of, amount, data.method === 1 ? 'qr' : 'card'))
      return no('Transaction not found');
    const deal = desk.begin(kind, amount, { tag: data.uniqueId as string | undefined, of });
    if (!deal) return { ...no('Terminal busy'), uniqueId: data.uniqueId };
    await deal.ended;
    return answerOf(deal);
  }

  function last(): Fields {
    if (manners.saysBusy && desk.running()) return no('Busy');
    const isTold = (deal: Deal) =>
      deal.state !== 'lost' && (manners.tellsOfRunning || deal !== desk.running());
    const deal = (manners.forgets ? desk.sinceStart() : desk.deals).findLast(isTold);
    return deal ? answerOf(deal) : no('No operation');
  }

  function cancel(): Fields {
    const deal = desk.running();
    if (!deal || deal.state === 'pin') return no('Nothing to cancel');
    desk.act('cancel');
    return { result: '0' };
  }

  function bills({ billNumber }: Fields): Fields {
    const qrList = desk.deals
      .filter((deal) => deal.bill && billOf(deal) === billNumber)
      .map(({ bill, number }) => ({ billNumber, status: bill, ...(bill === 'PAID' && { tagRRN: number }) }));
    return { result: '0', qrList };
  }

  const tasks = new Map<string, (data: Fields) => Fields | Promise<Fields>>([
    ['echo', () => ({ result: '0', terminalId: TERMINAL_ID })],
    ['purchase', (data) => operate('payment', data)],
    ['refund', (data) => operate('refund', data)],
    ['preResp', last],
    ['cancel', cancel],
    ['getSpecialQR', bills],
  ]);

  const line = await openLine(createServer(), async (request) => {
    const { task, data = {} } = await readBody(request);
    const handle = async () => {
      const whole = (await tasks.get(String(task))?.(data as Fields)) ?? no('Unknown task');
      const told = Object.fromEntries(
        Object.entries(whole).filter(([field]) => !manners.without.includes(field)),
      );
      return json(manners.wrapsInData ? { data: told } : told);
    };
    return { path: String(task), handle };
  });

  return { ...asDevice('Halyk', desk, line, ['purchase', 'refund']), terminalId: TERMINAL_ID, manners };
}
