/** The page's own keyboard for touch screens. Its target field keeps the real focus, so a scanner types on. */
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
