import { makeElement } from '../../lib/elements.ts';
import { crossMarkup } from './icons.ts';

/** Makes the small cross that closes a chip, a tag or a notice. It submits no form. */
export function makeCrossButton(className: string, title: string, onPress: () => void): HTMLButtonElement {
  return makeElement('button', {
    type: 'button',
    className,
    title,
    innerHTML: crossMarkup(14),
    onclick: () => onPress(),
  });
}
