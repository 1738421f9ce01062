/** A practice terminal on the counter's page: screen, customer's buttons, troubles and ledger. */
import { formatNumber } from '../../../app/renderer/pos/lib/format.ts';
import { refuse } from '../../http.ts';
import type { Device } from '../device.ts';
import type { CustomerAct, LedgerEntry, TerminalOperations } from './desk.ts';
import type { TerminalPort } from './terminal-port.ts';

const SLOW_ANSWER_MS = 4000;

const customerButtons = {
  card: 'Картой',
  qr: 'По QR',
  decline: 'Отказ банка',
  cancel: 'Отмена',
} satisfies Partial<Record<CustomerAct, string>>;
/**
 * The keys double as the option values of the select box and as the state kept in `trouble`.
 * `slow` and `lost-answer` are also passed to the port as fault names, so renaming a key here
 * affects `setTrouble` too.
 */
const terminalTroubles = {
  none: 'Исправен',
  slow: 'Отвечает медленно',
  'lost-answer': 'Теряет ответ',
  'drops-line': 'Пропадает после списания',
  'bank-silent': 'Банк не отвечает',
  unplugged: 'Не в сети',
};
type TerminalTrouble = keyof typeof terminalTroubles;

const signedAmount = ({ kind, amount }: LedgerEntry) =>
  `${kind === 'refund' ? '−' : ''}${formatNumber(amount)} ₸`;

function terminalView(bank: string, operations: TerminalOperations, trouble: TerminalTrouble): string {
  const deal = operations.running();
  const lastEntry = operations.ledger.at(-1);
  // The entry's kind decides the sign: a payment of 5000 and a refund of 2000 give a total of
  // 3000.
  const total = operations.ledger.reduce(
    (all, { kind, amount }) => all + (kind === 'refund' ? -amount : amount),
    0,
  );
  const screen = deal
    ? `<small>${deal.kind === 'refund' ? 'Возврат' : 'К оплате'}</small><b>${formatNumber(deal.amount)} ₸</b>`
    : `<small>${lastEntry ? `Последняя: ${signedAmount(lastEntry)}` : 'Ждёт кассу'}</small><span>Операций ${operations.ledger.length}, итого ${formatNumber(total)} ₸</span>`;
  const buttons = Object.entries(customerButtons).map(
    ([act, name]) =>
      `<button type="button" class="key" data-act="key" value="${act}"${deal ? '' : ' disabled'}>${name}</button>`,
  );
  const choices = Object.entries(terminalTroubles).map(
    ([value, name]) => `<option value="${value}"${value === trouble ? ' selected' : ''}>${name}</option>`,
  );
  return `<div class="terminal${deal ? ' asking' : ''}">
<h2>Терминал ${bank}</h2>
<button type="button" class="terminal-restart" data-act="restart" title="Перезагрузить" aria-label="Перезагрузить"><span class="icon icon-small icon-refresh-cw"></span></button>
<div class="terminal-screen">${screen}</div>
${buttons.join('')}
<select data-act="trouble" aria-label="Состояние терминала ${bank}" class="${trouble === 'none' ? '' : 'troubled'}">${choices.join('')}</select>
</div>`;
}

/** `moneyPaths` are the requests that move money. */
export function createTerminalDevice(
  bank: string,
  operations: TerminalOperations,
  terminalPort: TerminalPort,
  moneyPaths: string[],
) {
  let trouble: TerminalTrouble = 'none';
  // The listener is registered once and reads `trouble` at the moment money moves, so a later
  // choice in the select box takes effect without registering again. After this unplug the
  // terminal stays offline until `setTrouble` or `restart` plugs it in.
  operations.onMoneyMoved(() => trouble === 'drops-line' && terminalPort.unplug());

  // Calls `behave` before planning a new fault. Only `slow` and `lost-answer` use the port's fault
  // plan: `drops-line` acts in the listener above, and `bank-silent` in the `key` action.
  function setTrouble(chosen: TerminalTrouble): Promise<void> {
    trouble = chosen;
    terminalPort.behave();
    if (trouble === 'slow') terminalPort.misbehave({ path: '*', fault: 'slow', delay: SLOW_ANSWER_MS });
    if (trouble === 'lost-answer')
      for (const path of moneyPaths) terminalPort.misbehave({ path, fault: trouble });
    // `plugIn` does nothing while the server listens, so changing between two plugged-in states
    // keeps open connections.
    return trouble === 'unplugged' ? terminalPort.unplug() : terminalPort.plugIn();
  }

  /** The running operation is lost. The ledger and the memory of earlier operations stay. */
  async function restart(): Promise<void> {
    // `unplug` destroys the sockets at once, before its promise settles. So the till's connection
    // is already broken when `lose` drops the operation. The port opens again only after the old
    // server has closed completely.
    const unplugged = terminalPort.unplug();
    operations.lose();
    await unplugged;
    await terminalPort.plugIn();
  }

  const logError = (error: unknown) => console.error('[practice-terminal]', error);
  const device: Device = {
    place: 'hands',
    view: () => terminalView(bank, operations, trouble),
    styles: new URL('terminal.css', import.meta.url),
    actions: {
      key(act) {
        if (!Object.hasOwn(customerButtons, act)) refuse(400, 'Такой клавиши нет');
        // With a silent bank, `card`, `qr` and `decline` all become `bank-silent`. `cancel` still
        // goes through, so the customer can leave the operation.
        operations.act(trouble === 'bank-silent' && act !== 'cancel' ? 'bank-silent' : (act as CustomerAct));
      },
      trouble(name) {
        if (!Object.hasOwn(terminalTroubles, name)) refuse(400, 'Такой неполадки нет');
        setTrouble(name as TerminalTrouble).catch(logError);
      },
      // The button also resets the trouble to `none` once the port is open again. The `restart`
      // that `createTerminalDevice` returns leaves the chosen trouble in place and can be awaited.
      restart: () =>
        void restart()
          .then(() => setTrouble('none'))
          .catch(logError),
    },
    async close() {
      await terminalPort.unplug();
      operations.lose();
    },
  };
  return { ...operations, ...terminalPort, ...device, restart };
}
