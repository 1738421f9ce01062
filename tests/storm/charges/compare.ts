import type { BookedRecord, TerminalTill } from '../../pos/terminal-till.ts';
import { ASKS_TO_GIVE_BACK, type CustomerVisit, mentionsAmount } from './cashier.ts';

export interface ChargeVerdict {
  /** Money moved a second time for one customer, and the till had not reported the first payment. */
  doubled: string[];
  /** Money moved, but it is in no record and in no message of the till. */
  lost: string[];
  /** A record claims money that did not move, or that moved for another customer. */
  unfounded: string[];
  recorded: number;
  recordedByHand: number;
  /** Money that is only in a message of the till. The cashier must settle it by hand. */
  told: number;
}

/** Messages about money that is in no record. */
const TELLS_OF_MONEY = /по прошлой попытке|ПРОШЛА|ПРОШЁЛ|не сообщил, чем|⚠/;

/** Compares the terminals' ledgers with the shop's records, customer by customer. */
export function compareCharges(
  till: TerminalTill,
  visits: CustomerVisit[],
  messages: string[],
): ChargeVerdict {
  const verdict: ChargeVerdict = {
    doubled: [],
    lost: [],
    unfounded: [],
    recorded: 0,
    recordedByHand: 0,
    told: 0,
  };
  const records = new Map(
    [...till.sales(), ...till.refunds()].map((record) => [record.operation_id, record]),
  );
  const usedMessages = new Set<number>();

  for (const [at, visit] of visits.entries()) {
    const paidDeals = visit.deals.filter(({ deal }) =>
      till[visit.bank].ledger.some(({ number }) => number === deal.number),
    );
    const record = records.get(visit.record);
    const describeVisit = () => {
      const deals = visit.deals.map(({ deal }) => `${deal.kind} ${deal.amount} ${deal.state}`);
      const heard = messages
        .slice(visit.deals[0]?.messagesBefore, visits[at + 2]?.deals[0]?.messagesBefore)
        .slice(0, 20);
      const what = `customer ${at}, ${visit.bank}: ${deals.join(', ')}`;
      return [what, visit.steps.join(', '), ...heard].join('\n  ');
    };

    const recordedDeal = paidDeals.findLast(({ deal }) => isRecordOfDeal(record, deal));
    if (recordedDeal) verdict[record!.terminal_transaction_id ? 'recorded' : 'recordedByHand']++;
    else if (visit.record && record?.payment_method !== 'cash') verdict.unfounded.push(describeVisit());

    for (const { deal, messagesBefore } of paidDeals.filter((one) => one !== recordedDeal)) {
      const messageIndex = messages.findIndex(
        (text, index) =>
          index >= messagesBefore &&
          !usedMessages.has(index) &&
          TELLS_OF_MONEY.test(text) &&
          mentionsAmount(text, deal.amount),
      );
      usedMessages.add(messageIndex);
      if (messageIndex < 0) verdict.lost.push(describeVisit());
      else verdict.told++;
    }

    for (const [index, second] of paidDeals.slice(1).entries()) {
      const { deal, messagesBefore } = paidDeals[index]!;
      const isTold = messages
        .slice(messagesBefore, second.messagesBefore)
        .some((text) => ASKS_TO_GIVE_BACK.test(text) && mentionsAmount(text, deal.amount));
      // A customer can pay a cancelled QR bill on the phone at any time. The till can report such a payment
      // only afterwards.
      if (!isTold && !(deal.state === 'cancel' && deal.bill === 'PAID'))
        verdict.doubled.push(describeVisit());
    }
  }
  return verdict;
}

function isRecordOfDeal(
  record: BookedRecord | undefined,
  { number, amount }: { number: string; amount: number },
): boolean {
  if (!record || record.payment_method === 'cash' || record.total !== amount) return false;
  return (record.terminal_transaction_id ?? number) === number;
}
