/** What keeps the page alive. Every way out of it asks here: reload, exit, restart, installation, a move. */
import { sayWhy } from './say-why.ts';

interface Hold {
  why: string;
  /** Of what ends by itself within seconds. */
  end?: Promise<void>;
}

/** The one list: each of these would lose its answer with the page. */
function whatHoldsPage(): Hold | null {
  if (window.terminalOperationAlive?.())
    return { why: 'Идёт операция на терминале — дождитесь её завершения' };
  if (window.isProcessingRefund) return { why: 'Возврат оформляется — дождитесь ответа' };
  if (window.isShiftClosing?.()) return { why: 'Смена закрывается — дождитесь ответа' };
  if (window.isCashMoving?.()) return { why: 'Внесение или изъятие оформляется — дождитесь ответа' };
  const sale = window.saleUnderWay?.();
  if (sale) return { why: 'Продажа оформляется — дождитесь ответа', end: sale };
  const restore = window.restoreUnderWay?.();
  return restore ? { why: 'Чек восстанавливается — дождитесь ответа', end: restore } : null;
}

/** For what the till does by itself and can try again. */
export function isPageHeld(): boolean {
  return whatHoldsPage() !== null;
}

/** For a key that is easily pressed again. Says why. */
export function refusedToLeave(): boolean {
  const hold = whatHoldsPage();
  if (hold) sayWhy(hold.why);
  return hold !== null;
}

/** The same, but it waits for a sale or a held receipt that is on its way. Look at the cart only afterwards. */
export async function mayLeavePage(): Promise<boolean> {
  for (let hold = whatHoldsPage(); hold?.end; hold = whatHoldsPage()) await hold.end.catch(() => {});
  return !refusedToLeave();
}
