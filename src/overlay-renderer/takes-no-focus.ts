import type { SyntheticEvent } from "react"

const suppress = (event: SyntheticEvent) => event.preventDefault()

/** Props for whatever is pressed during a call: the keyboard stays with the meeting, and no text gets selected. */
export const TAKES_NO_FOCUS = { onPointerDown: suppress, onMouseDown: suppress } as const
