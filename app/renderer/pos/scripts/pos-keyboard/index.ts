/** The on-screen keyboard. Its field keeps the focus, so that a scanner can still type there. */
export {
  cycleKeyboardSize,
  keyboardBackspace,
  keyboardEnter,
  keyboardPress,
  liveSearch,
  renderKeyboard,
  setKeyboardLang,
  setKeyboardSize,
  toggleShift,
  updateKeyboardPreview,
} from './keys.ts';
export {
  closeVirtualKeyboard,
  hideSearchKeyboard,
  openVirtualKeyboard,
  openVirtualKeyboardFor,
} from './panel.ts';
