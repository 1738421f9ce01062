/**
 * The two labels at the top of the details repeat rows from below. They follow every change of these rows.
 */
import { findById } from '../../../lib/dom.ts';

const WATCHED_IDS = ['historyDetailPayment', 'historyDetailOfdStatus', 'historyDetailOfdRow'];

export function watchHeadChips(): void {
  const observer = new MutationObserver(_histSyncHeadChips);
  // Changes of text, of child nodes and of `hidden` are all needed: the first two alter what a
  // label says, the last one decides whether the fiscal label is visible.
  const changes = { childList: true, characterData: true, subtree: true, attributeFilter: ['hidden'] };
  for (const element of WATCHED_IDS.map((id) => findById(id)))
    if (element) observer.observe(element, changes);
}

function elementText(id: string): string {
  const text = (findById(id)?.textContent ?? '').replace(/\s+/g, ' ').trim();
  // A lone dash stands for an empty value in the rows, so it counts as no text and hides the
  // label.
  return text === '-' ? '' : text;
}

function _histSyncHeadChips(): void {
  const payment = elementText('historyDetailPayment');
  const payChip = findById('hdPayChip');
  if (payChip) Object.assign(payChip, { textContent: payment, hidden: !payment });

  const ofdChip = findById('hdOfdChip');
  if (!ofdChip) return;
  // The number is a nested element and its text follows the status without a space. The
  // replacement puts " · " between them.
  const status = elementText('historyDetailOfdStatus').replace(/\s*ФП:/, ' · ФП:');
  // "Не отправлен" gets the class `bad`: it has no tick, and `^отправлен` matches only at the
  // start.
  const isFiscalized = /фискализ|✓|^отправлен/i.test(status) && !/^не /i.test(status);
  ofdChip.textContent = `ОФД: ${status.replace(/^✓\s*/, isFiscalized ? '✓ ' : '')}`;
  ofdChip.className = `pos-chip ${isFiscalized ? 'ok' : 'bad'}`;
  // The label needs both a status and a visible row, because a status is written into hidden rows
  // too.
  ofdChip.hidden = !status || findById('historyDetailOfdRow')?.hidden !== false;
}
