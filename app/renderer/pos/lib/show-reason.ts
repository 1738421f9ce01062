/** Why a key does nothing. An impatient hand presses again, so a reason that still stands there is not repeated. */
export function showReason(reason: string, durationMs?: number, name?: string): void {
  const isAlreadyShown = [...document.querySelectorAll('.toast')].some(
    (toast) => toast.textContent === reason,
  );
  if (!isAlreadyShown) window.showToast?.(reason, 'warning', durationMs, name);
}
