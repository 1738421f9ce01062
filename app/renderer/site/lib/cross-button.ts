import { make } from '../../lib/elements.ts';
import { cross } from './drawings.ts';

/** The small cross on a chip, a tag or a toast. It submits no form. */
export function crossButton(className: string, title: string, press: () => void): HTMLButtonElement {
  return make('button', { type: 'button', className, title, innerHTML: cross(14), onclick: () => press() });
}
