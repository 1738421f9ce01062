/*
 * Ready-made alerts and confirmations that all end in `showDialog`, so each promise resolves only
 * after the dialog has disappeared. An alert has no cancel button, yet it gives false when it is
 * closed by the cross, Escape or a click beside it.
 */
import { showDialog } from './dialog.ts';
import type { DialogOptions } from './options.ts';

const TITLES = new Map([
  ['success', 'Успешно'],
  ['error', 'Ошибка'],
  ['warning', 'Внимание'],
  ['info', 'Информация'],
]);

export function showAlert(message: string, type = 'info', title?: string | null): Promise<boolean> {
  // An empty or null title falls back to the one for the type. "question" has none in the map, so
  // it gets the general title.
  return showDialog({ type, message, title: title || TITLES.get(type) || 'Уведомление' });
}

export function showConfirm(
  message: string,
  title = 'Подтверждение',
  options: Partial<Pick<DialogOptions, 'type' | 'confirmText' | 'cancelText' | 'danger' | 'icon'>> = {},
): Promise<boolean> {
  return showDialog({
    title,
    message,
    type: options.type || 'question',
    icon: options.icon || 'question',
    confirmText: options.confirmText || 'Подтвердить',
    cancelText: options.cancelText || 'Отмена',
    danger: Boolean(options.danger),
    showCancel: true,
  });
}

export function showConfirmDelete(
  message: string,
  subtitle = 'Это действие нельзя отменить',
): Promise<boolean> {
  // Omitting the subtitle gives the default warning, while an empty string leaves out the second
  // line.
  const below = subtitle ? `<br><small style="color: #55566a">${subtitle}</small>` : '';
  return showConfirm(message + below, 'Удаление', {
    type: 'warning',
    icon: 'trash',
    confirmText: 'Удалить',
    danger: true,
  });
}

export function showSuccess(message: string, title = 'Готово'): Promise<boolean> {
  return showAlert(message, 'success', title);
}

export function showError(message: string, title = 'Ошибка'): Promise<boolean> {
  return showAlert(message, 'error', title);
}
