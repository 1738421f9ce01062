import type { Recorded, TerminalTill } from '../../pos/terminal-till.ts';
import { GIVE_BACK, names, type Visit } from './cashier.ts';

export interface Verdict {
  /** Money moved a second time for one customer, and the till had not told of the first. */
  doubled: string[];
  /** Money moved, and is neither on a record nor in anything that the till has said. */
  lost: string[];
  /** A record claims money that did not move, or that moved for somebody else. */
  unfounded: string[];
  recorded: number;
  recordedByHand: number;
  /** Said aloud, to be settled by hand. */
  told: number;
}

/** What tells of money that is on no record. */
const TELLS = /по прошлой попытке|ПРОШЛА|ПРОШЁЛ|не сообщил, чем|⚠/;

/** Holds the terminals' ledgers against the shop's records, customer by customer. */
export function compare(till: TerminalTill, visits: Visit[], said: string[]): Verdict {
  const verdict: Verdict = { doubled: [], lost: [], unfounded: [], recorded: 0, recordedByHand: 0, told: 0 };
  const records = new Map(
    [...till.sales(), ...till.refunds()].map((record) => [record.operation_id, record]),
  );
  const used = new Set<number>();

  for (const [at, visit] of visits.entries()) {
    const moved = visit.deals.filter(({ deal }) =>
      till[visit.bank].ledger.some(({ number }) => number === deal.number),
    );
    const record = records.get(visit.record);
    const about = () => {
      const deals = visit.deals.map(({ deal }) => `${deal.kind} ${deal.amount} ${deal.state}`);
      const heard = said.slice(visit.deals[0]?.saidBefore, visits[at + 2]?.deals[0]?.saidBefore).slice(0, 20);
      const what = `customer ${at}, ${visit.bank}: ${deals.join(', ')}`;
      return [what, visit.steps.join(', '), ...heard].join('\n  ');
    };

    const own = moved.findLast(({ deal }) => isRecordOf(record, deal));
    if (own) verdict[record!.terminal_transaction_id ? 'recorded' : 'recordedByHand']++;
    else if (visit.record && record?.payment_method !== 'cash') verdict.unfounded.push(about());

    for (const { deal, saidBefore } of moved.filter((one) => one !== own)) {
      const word = said.findIndex(
        (text, index) =>
          index >= saidBefore && !used.has(index) && TELLS.test(text) && names(text, deal.amount),
      );
      used.add(word);
      if (word < 0) verdict.lost.push(about());
      else verdict.told++;
    }

    for (const [index, second] of moved.slice(1).entries()) {
      const { deal, saidBefore } = moved[index]!;
      const isTold = said
        .slice(saidBefore, second.saidBefore)
        .some((text) => GIVE_BACK.test(text) && names(text, deal.amount));
      // A cancelled bill can be confirmed on the phone at any time: that one can only be told of afterwards.
      if (!isTold && !(deal.state === 'cancel' && deal.bill === 'PAID')) verdict.doubled.push(about());
    }
  }
  return verdict;
}

function isRecordOf(
  record: Recorded | undefined,
  { number, amount }: { number: string; amount: number },
): boolean {
  if (!record || record.payment_method === 'cash' || record.total !== amount) return false;
  return (record.terminal_transaction_id ?? number) === number;
}
