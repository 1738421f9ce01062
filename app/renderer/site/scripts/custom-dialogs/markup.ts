/*
 * Builds the HTML of one dialog as a string, which `showDialog` appends to the body. The ids and
 * classes are a contract with `dialog.ts`: it finds the overlay by its numbered id and tells
 * confirming from cancelling by the classes of the buttons. Change them in both places.
 */
import { crossMarkup, iconMarkup } from '../../lib/icons.ts';
import type { DialogOptions } from './options.ts';

function getDialogIcon({ icon, type }: DialogOptions): string {
  // Only `false` leaves the icon out. Null and an empty string fall through to the type: type
  // "error" with icon null gives the class `icon-error` and the error shape.
  if (icon === false) return '';
  const kind = icon || type || 'info';
  return `<div class="dialog-icon icon-${kind}">${iconMarkup(kind)}</div>`;
}

export function createDialogHTML(id: number, options: DialogOptions): string {
  const { type, title, message, confirmText, cancelText, showCancel, danger, blur } = options;
  // Used only with `showCancel`. Without it, the cross in the header still answers the dialog with
  // false.
  const cancel = `<button type="button" class="btn btn-default dialog-cancel-btn">${cancelText}</button>`;
  return `<div class="modal-overlay${blur ? ' modal-blur' : ''}" id="dialog-overlay-${id}">
    <div class="modal-dialog custom-dialog modal-${type}" role="alertdialog" aria-modal="true"
      aria-labelledby="dialog-title-${id}" aria-describedby="dialog-message-${id}">
      <div class="modal-header${type ? ` modal-header-${type}` : ''}">
        <h3 class="modal-title" id="dialog-title-${id}">${title}</h3>
        <button type="button" class="modal-close" aria-label="Закрыть">${crossMarkup(20)}</button>
      </div>
      <div class="modal-body">
        ${getDialogIcon(options)}
        <div class="dialog-message" id="dialog-message-${id}">${message}</div>
      </div>
      <div class="modal-footer">
        ${showCancel ? cancel : ''}
        <button type="button" class="btn ${danger ? 'btn-danger' : 'btn-primary-green'} dialog-confirm-btn">${confirmText}</button>
      </div>
    </div>
  </div>`;
}
