import { makeElement } from '../../lib/elements.ts';
import { findById } from './dom.ts';

export type Tone = 'neutral' | 'prompt' | 'success' | 'warning' | 'error';

/**
 * Fills a `<p class="state-line">`. Its icon shows the tone. A sign at the beginning of the text, such as
 * "⚠", is hidden, because the icon replaces it.
 */
export function showStateLine(id: string, text: string, tone: Tone = 'neutral'): void {
  const line = findById(id);
  if (!line) return;
  const sign = /^[✓⚠⏳] /.exec(text)?.[0] ?? '';
  line.dataset.tone = sign === '⏳ ' ? 'waiting' : tone;
  line.replaceChildren(
    ...(text ? [makeElement('span', { hidden: true }, sign), text.slice(sign.length)] : []),
  );
}
