/** The chips in the card's head repeat two of its rows, whoever writes those. */
import { find } from '../../../lib/dom.ts';

const WATCHED = ['historyDetailPayment', 'historyDetailOfdStatus', 'historyDetailOfdRow'];

export function watchHeadChips(): void {
  const observer = new MutationObserver(_histSyncHeadChips);
  // `attributeFilter` limits the watched attributes to `hidden`. `subtree` also catches text that
  // changes in nested nodes.
  const changes = { childList: true, characterData: true, subtree: true, attributeFilter: ['hidden'] };
  for (const element of WATCHED.map((id) => find(id))) if (element) observer.observe(element, changes);
}

function textOf(id: string): string {
  const text = (find(id)?.textContent ?? '').replace(/\s+/g, ' ').trim();
  return text === '-' ? '' : text;
}

function _histSyncHeadChips(): void {
  const payment = textOf('historyDetailPayment');
  const payChip = find('hdPayChip');
  if (payChip) Object.assign(payChip, { textContent: payment, hidden: !payment });

  const ofdChip = find('hdOfdChip');
  if (!ofdChip) return;
  // `textContent` joins the status and its nested number without a gap: "✓ ФискализированФП: 123"
  // becomes "✓ Фискализирован · ФП: 123".
  const status = textOf('historyDetailOfdStatus').replace(/\s*ФП:/, ' · ФП:');
  // The second test rejects a negated status such as "Не фискализирован", which the first pattern
  // alone would accept.
  const isGood = /фискализ|✓|^отправлен/i.test(status) && !/^не /i.test(status);
  ofdChip.textContent = `ОФД: ${status.replace(/^✓\s*/, isGood ? '✓ ' : '')}`;
  ofdChip.className = `pos-chip ${isGood ? 'ok' : 'bad'}`;
  // The comparison with false also hides the chip when the row doesn't exist, because `hidden` is
  // then undefined.
  ofdChip.hidden = !status || find('historyDetailOfdRow')?.hidden !== false;
}
