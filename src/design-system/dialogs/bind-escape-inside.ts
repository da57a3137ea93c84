interface Options {
  readonly isInside: (target: EventTarget | null) => boolean
  /** Returns null if there is nothing for Escape to do inside, so that it may close what is around. */
  readonly action: () => (() => void) | null
}

/**
 * Gives Escape to a part of a dialog or menu before it closes the whole. Dialogs and menus listen on the document, so
 * only a capturing listener on the window comes before them.
 */
export const bindEscapeInside = (view: Window, { action, isInside }: Options): (() => void) => {
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== "Escape" || event.isComposing || !isInside(event.target)) return
    const act = action()
    // Key repeats are swallowed too: a key held a little too long must not go on to close the dialog.
    if (!act && !event.repeat) return
    event.preventDefault()
    event.stopPropagation()
    if (!event.repeat) act?.()
  }
  view.addEventListener("keydown", onKeyDown, { capture: true })
  return () => view.removeEventListener("keydown", onKeyDown, { capture: true })
}
