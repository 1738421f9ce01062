import { find } from '../../../lib/dom.ts';

/** A panel's line about the network, and its key, which needs the server and must not be at work. */
export function showLink(statusId: string, keyId: string, online: boolean, isAtWork: boolean): void {
  const status = find(statusId);
  status?.replaceChildren(online ? 'Онлайн' : 'Оффлайн');
  status?.classList.toggle('offline', !online);
  const key = find<HTMLButtonElement>(keyId);
  if (!key) return;
  key.disabled = !online || isAtWork;
  key.title = online ? '' : 'Нет соединения с сервером';
}

export function enable(keyId: string, enabled: boolean): void {
  const key = find<HTMLButtonElement>(keyId);
  if (key) key.disabled = !enabled;
}
