import { byId } from '../../../../lib/elements.ts';
import { setText } from '../../../lib/dom.ts';
import { defineWindow } from '../../pos-keys/index.ts';
import { _isHalyk, getTerminals } from '../list.ts';
import { show } from '../windows/parts.ts';
import { type Bank, bankInForm } from './form.ts';

defineWindow('terminalHelpModal', { close: closeTerminalHelpModal, escape: 'alone', closesBeside: true });

export function openTerminalHelpModal(bank?: Bank): void {
  const hasOnlyHalyk = getTerminals().length > 0 && getTerminals().every(_isHalyk);
  // A hidden window would keep its scrolling.
  show('terminalHelpModal');
  showTerminalHelpTab(bank ?? bankInForm() ?? (hasOnlyHalyk ? 'halyk' : 'kaspi'));
}

export function showTerminalHelpTab(bank: Bank): void {
  const all = (selector: string) => byId('terminalHelpModal').querySelectorAll<HTMLElement>(selector);
  for (const block of all('[data-thelp-bank]')) block.hidden = block.dataset.thelpBank !== bank;
  for (const tab of all('[data-thelp-tab]')) tab.classList.toggle('active', tab.dataset.thelpTab === bank);
  setText(
    'terminalHelpTitle',
    `Инструкция по настройке ${bank === 'halyk' ? 'терминала Halyk' : 'Kaspi Smart POS'}`,
  );
  for (const body of all('.terminal-help-body')) body.scrollTop = 0;
}

export function closeTerminalHelpModal(): void {
  show('terminalHelpModal', false);
}
