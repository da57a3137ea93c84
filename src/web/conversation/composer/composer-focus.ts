const composers: Array<() => void> = []

/** Returns the function that removes it again. */
export const registerComposerFocus = (focus: () => void): (() => void) => {
  composers.push(focus)
  return () => {
    if (composers.includes(focus)) composers.splice(composers.lastIndexOf(focus), 1)
  }
}

/** Focuses the composer that was mounted last. */
export const focusActiveComposer = (): void => composers.at(-1)?.()
