/*
 * Shows the setup instructions for one bank at a time. The texts for both banks are in the same
 * window, marked with data attributes, and choosing a tab hides the blocks of the other bank. On
 * opening, the bank comes from the caller, then from the open terminal form, and last from the
 * shop's own terminals.
 */
import { byId } from '../../../../lib/elements.ts';
import { setElementShown, setText } from '../../../lib/dom.ts';
import { defineWindow } from '../../pos-keys/index.ts';
import { _isHalyk, getTerminals } from '../terminals.ts';
import { setTerminalWindowOpen } from '../windows/parts.ts';
import { bankInForm, type TerminalBank } from './form.ts';

defineWindow('terminalHelpModal', {
  close: closeTerminalHelpModal,
  escape: 'alone',
  closesOnOutsideTouch: true,
});

export function openTerminalHelpModal(bank?: TerminalBank): void {
  // `every` is true for an empty list, so the length is checked too. A shop without terminals gets
  // the Kaspi text.
  const hasOnlyHalyk = getTerminals().length > 0 && getTerminals().every(_isHalyk);
  // Show the window first: while it is hidden, its text can't be scrolled back to the top.
  setTerminalWindowOpen('terminalHelpModal');
  showTerminalHelpTab(bank ?? bankInForm() ?? (hasOnlyHalyk ? 'halyk' : 'kaspi'));
}

export function showTerminalHelpTab(bank: TerminalBank): void {
  const findAll = (selector: string) => byId('terminalHelpModal').querySelectorAll<HTMLElement>(selector);
  for (const block of findAll('[data-thelp-bank]')) setElementShown(block, block.dataset.thelpBank === bank);
  for (const tab of findAll('[data-thelp-tab]'))
    tab.classList.toggle('active', tab.dataset.thelpTab === bank);
  setText(
    'terminalHelpTitle',
    `Инструкция по настройке ${bank === 'halyk' ? 'терминала Halyk' : 'Kaspi Smart POS'}`,
  );
  for (const body of findAll('.terminal-help-body')) body.scrollTop = 0;
}

export function closeTerminalHelpModal(): void {
  setTerminalWindowOpen('terminalHelpModal', false);
}
