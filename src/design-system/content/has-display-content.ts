import type { ReactNode } from "react"

/** Whether a slot was given something to show; `condition && <X />` and an empty text give nothing, but 0 does. */
export const hasDisplayContent = (value: ReactNode): boolean =>
  value !== null && value !== undefined && value !== false && value !== ""
