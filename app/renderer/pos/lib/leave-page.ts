/** What keeps the page alive. Every way out of it asks here: reload, exit, restart, installation, a move. */
import { showReason } from './show-reason.ts';

interface LeaveObstacle {
  why: string;
  /** Of what ends by itself within seconds. */
  end?: Promise<void>;
}

/** The one list: each of these would lose its answer with the page. */
function findLeaveObstacle(): LeaveObstacle | null {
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
export function hasLeaveObstacle(): boolean {
  return findLeaveObstacle() !== null;
}

/** For a key that is easily pressed again. Says why. */
export function refuseToLeavePage(): boolean {
  const obstacle = findLeaveObstacle();
  if (obstacle) showReason(obstacle.why);
  return obstacle !== null;
}

/** The same, but it waits for a sale or a held receipt that is on its way. Look at the cart only afterwards. */
export async function mayLeavePage(): Promise<boolean> {
  for (let obstacle = findLeaveObstacle(); obstacle?.end; obstacle = findLeaveObstacle())
    await obstacle.end.catch(() => {});
  return !refuseToLeavePage();
}
