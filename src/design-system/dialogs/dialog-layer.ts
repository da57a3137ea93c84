import { createContext } from "react"

export type DialogLayer = "dialog" | "force-upgrade"

/** The layer of the enclosing dialog, if any: menus and dialogs opened from inside it must be drawn above it. */
export const DialogLayerContext = createContext<DialogLayer | null>(null)
