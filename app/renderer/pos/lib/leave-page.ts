/**
 * Decides whether the page may close now. Every script that closes or reloads the page asks here first, for
 * example before the exit, a restart, an update, or the return to the online page.
 */
import { showReason } from './show-reason.ts';

interface LeaveObstacle {
  why: string;
  /** Resolves when the operation ends. Set only if that takes seconds: then `mayLeavePage` waits for it. */
  end?: Promise<void>;
}

/** Each of these operations would lose its answer if the page closed now. */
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

/** For steps that the till takes by itself and can try again later. The cashier gets no notice. */
export function hasLeaveObstacle(): boolean {
  return findLeaveObstacle() !== null;
}

/** Tells the cashier why the page can't close now. For buttons that the cashier can simply press again. */
export function refuseToLeavePage(): boolean {
  const obstacle = findLeaveObstacle();
  if (obstacle) showReason(obstacle.why);
  return obstacle !== null;
}

/**
 * Returns true if the page may close. First it waits for the end of a sale, or until a parked receipt is back
 * in the cart. So look at the cart only afterwards.
 */
export async function mayLeavePage(): Promise<boolean> {
  for (let obstacle = findLeaveObstacle(); obstacle?.end; obstacle = findLeaveObstacle())
    await obstacle.end.catch(() => {});
  return !refuseToLeavePage();
}
