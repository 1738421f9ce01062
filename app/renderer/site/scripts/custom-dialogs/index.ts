/** The site's own alert and confirm boxes. */

import { closeAllDialogs, handleDialogKey } from './dialog.ts';

export { showDialog } from './dialog.ts';
export { showAlert, showConfirm, showConfirmDelete, showError, showSuccess } from './short-forms.ts';

// On the key's way down: so the press that opens a dialog has passed here already, and doesn't answer it.
window.addEventListener('keydown', handleDialogKey, true);
window.addEventListener('beforeunload', closeAllDialogs);
