/** Why a key does nothing. An impatient hand presses again, so a reason that still stands there is not repeated. */
export function sayWhy(reason: string, durationMs?: number, name?: string): void {
  const stands = [...document.querySelectorAll('.toast')].some((toast) => toast.textContent === reason);
  if (!stands) window.showToast?.(reason, 'warning', durationMs, name);
}
