/** The site's own alert and confirm boxes. */

import { closeAllDialogs, handleDialogKey } from './dialog.ts';

export { showDialog } from './dialog.ts';
export { showAlert, showConfirm, showConfirmDelete, showError, showSuccess } from './short-forms.ts';

// This listener runs before those of the page (capture phase). So a key press that opens a dialog has already
// passed here, and doesn't answer that dialog.
window.addEventListener('keydown', handleDialogKey, true);
window.addEventListener('beforeunload', closeAllDialogs);
