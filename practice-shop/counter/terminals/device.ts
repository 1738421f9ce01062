/** A practice terminal on the counter's page: its screen, the customer's keys, its troubles and its ledger. */
import { formatNumber } from '../../../app/renderer/pos/lib/format.ts';
import { refuse } from '../../http.ts';
import type { Device } from '../device.ts';
import type { Act, Desk, Entry } from './desk.ts';
import type { Line } from './line.ts';

const SLOW_MS = 4000;

/**
 * Also the list of acts that the page may send: `key` refuses everything else, so "pin" or "scan"
 * can't come from a button.
 */
const keys = { card: 'Картой', qr: 'По QR', decline: 'Отказ банка', cancel: 'Отмена' } satisfies Partial<
  Record<Act, string>
>;
const troubles = {
  none: 'Исправен',
  slow: 'Отвечает медленно',
  'lost-answer': 'Теряет ответ',
  'drops-line': 'Пропадает после списания',
  'bank-silent': 'Банк не отвечает',
  unplugged: 'Не в сети',
};
type Trouble = keyof typeof troubles;

const sum = ({ kind, amount }: Entry) => `${kind === 'refund' ? '−' : ''}${formatNumber(amount)} ₸`;

function view(bank: string, desk: Desk, trouble: Trouble): string {
  const deal = desk.running();
  const last = desk.ledger.at(-1);
  const total = desk.ledger.reduce(
    (all, { kind, amount }) => all + (kind === 'refund' ? -amount : amount),
    0,
  );
  const screen = deal
    ? `<small>${deal.kind === 'refund' ? 'Возврат' : 'К оплате'}</small><b>${formatNumber(deal.amount)} ₸</b>`
    : `<small>${last ? `Последняя: ${sum(last)}` : 'Ждёт кассу'}</small><span>Операций ${desk.ledger.length}, итого ${formatNumber(total)} ₸</span>`;
  const buttons = Object.entries(keys).map(
    ([act, name]) =>
      `<button type="button" class="key" data-act="key" value="${act}"${deal ? '' : ' disabled'}>${name}</button>`,
  );
  const choices = Object.entries(troubles).map(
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

/** `starts` are the requests that move money. */
export function asDevice(bank: string, desk: Desk, line: Line, starts: string[]) {
  let trouble: Trouble = 'none';
  // Reads `trouble` when the money moves, not when the device is made. The watcher runs inside
  // `act`, before a request that awaits the deal can continue, so the connection is already broken
  // when its answer is ready.
  desk.onMoneyMoved(() => trouble === 'drops-line' && line.unplug());

  // Every choice except "unplugged" ends with `plugIn`, which does nothing while the port listens.
  // So choosing again also brings back a line that "drops-line" has unplugged.
  function suffer(chosen: Trouble): Promise<void> {
    trouble = chosen;
    line.behave();
    if (trouble === 'slow') line.misbehave({ path: '*', fault: 'slow', delay: SLOW_MS });
    // Only the starting requests lose their answers. Later questions about the operation are
    // answered normally, so the till can still learn the result.
    if (trouble === 'lost-answer') for (const path of starts) line.misbehave({ path, fault: trouble });
    return trouble === 'unplugged' ? line.unplug() : line.plugIn();
  }

  /** The operation under way is lost; the ledger and the memory of earlier ones stay. */
  async function restart(): Promise<void> {
    // `unplug` breaks the connections at once, before `lose` ends the deal, so no waiting request
    // can report the loss to the till. The close is awaited before the same port is opened again.
    const unplugged = line.unplug();
    desk.lose();
    await unplugged;
    await line.plugIn();
  }

  const note = (error: unknown) => console.error('[practice-terminal]', error);
  const device: Device = {
    place: 'hands',
    view: () => view(bank, desk, trouble),
    styles: new URL('terminal.css', import.meta.url),
    actions: {
      key(act) {
        // `hasOwn` also refuses inherited names such as "toString".
        if (!Object.hasOwn(keys, act)) refuse(400, 'Такой клавиши нет');
        // With a silent bank, card, QR and decline all become "bank-silent", which records the
        // money as a card operation. Only cancel keeps its meaning.
        desk.act(trouble === 'bank-silent' && act !== 'cancel' ? 'bank-silent' : (act as Act));
      },
      trouble(name) {
        if (!Object.hasOwn(troubles, name)) refuse(400, 'Такой неполадки нет');
        suffer(name as Trouble).catch(note);
      },
      // The button also repairs the terminal, but the `restart` returned below keeps the chosen
      // trouble.
      restart: () =>
        void restart()
          .then(() => suffer('none'))
          .catch(note),
    },
    async close() {
      await line.unplug();
      desk.lose();
    },
  };
  return { ...desk, ...line, ...device, restart };
}
