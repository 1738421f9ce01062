import { sayWhy } from './say-why.ts';

/** Asked before every way out of the page: a card terminal's answer would be lost with it. Says why. */
export function refusedForTerminal(): boolean {
  if (!window.terminalOperationAlive?.()) return false;
  sayWhy('Идёт операция на терминале — дождитесь её завершения');
  return true;
}
