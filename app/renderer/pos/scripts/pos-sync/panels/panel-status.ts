import { findById } from '../../../lib/dom.ts';

/**
 * Shows in a sync window whether the till is online. The window's button is disabled while the till is
 * offline or busy.
 */
export function updateOnlineStateAndButton(
  statusId: string,
  buttonId: string,
  online: boolean,
  isBusy: boolean,
): void {
  const status = findById(statusId);
  status?.replaceChildren(online ? 'Онлайн' : 'Оффлайн');
  status?.classList.toggle('offline', !online);
  const button = findById<HTMLButtonElement>(buttonId);
  if (!button) return;
  button.disabled = !online || isBusy;
  button.title = online ? '' : 'Нет соединения с сервером';
}

export function setButtonEnabled(buttonId: string, enabled: boolean): void {
  const button = findById<HTMLButtonElement>(buttonId);
  if (button) button.disabled = !enabled;
}
