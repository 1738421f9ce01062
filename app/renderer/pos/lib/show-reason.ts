/** Tells the cashier why a button does nothing. Another touch doesn't repeat the notice while it is shown. */
export function showReason(reason: string, durationMs?: number, name?: string): void {
  const isAlreadyShown = [...document.querySelectorAll('.toast')].some(
    (toast) => toast.textContent === reason,
  );
  if (!isAlreadyShown) window.showToast?.(reason, 'warning', durationMs, name);
}
