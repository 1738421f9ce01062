/** Title, message and labels are markup. Pass text from outside through `escapeHtml` first. */
export interface DialogOptions {
  /** "success", "error", "warning", "info" or "question". */
  type: string;
  title: string;
  message: string;
  /** One of the types, or "trash". With null the type decides, with false there is no icon. */
  icon: string | false | null;
  confirmText: string;
  cancelText: string;
  showCancel: boolean;
  danger: boolean;
  blur: boolean;
  closeOnOverlay: boolean;
  closeOnEscape: boolean;
  onConfirm: (() => void) | null;
  onCancel: (() => void) | null;
}

const DEFAULTS: DialogOptions = {
  type: 'info',
  title: '',
  message: '',
  icon: null,
  confirmText: 'ОК',
  cancelText: 'Отмена',
  showCancel: false,
  danger: false,
  blur: true,
  closeOnOverlay: true,
  closeOnEscape: true,
  onConfirm: null,
  onCancel: null,
};

export function withDefaultOptions(given: Partial<DialogOptions>): DialogOptions {
  const givenOptions = Object.entries(given).filter(([, value]) => value !== undefined);
  return { ...DEFAULTS, ...Object.fromEntries(givenOptions) };
}
