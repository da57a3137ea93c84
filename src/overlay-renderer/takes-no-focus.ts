import type { SyntheticEvent } from "react"

const suppress = (event: SyntheticEvent) => event.preventDefault()

/** Props for controls used during a call: the keyboard focus stays with the meeting, and no text is selected. */
export const TAKES_NO_FOCUS = { onPointerDown: suppress, onMouseDown: suppress } as const
