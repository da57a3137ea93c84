import { createContext } from "react"

export type DialogLayer = "dialog" | "force-upgrade"

/** The layer of the enclosing dialog, if any: what opens from inside one has to be drawn above it. */
export const DialogLayerContext = createContext<DialogLayer | null>(null)
