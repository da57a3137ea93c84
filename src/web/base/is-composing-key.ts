/** Safari ends a composition before the key event that confirms it, and marks that event only by this code. */
const IME_KEY_CODE = 229

/** The key belongs to an input method's composition. */
export const isComposingKey = (event: Pick<KeyboardEvent, "isComposing" | "keyCode">): boolean =>
  event.isComposing || event.keyCode === IME_KEY_CODE
