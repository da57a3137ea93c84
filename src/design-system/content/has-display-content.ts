import type { ReactNode } from "react"

/** Whether a slot's content renders anything: `false`, `null` and an empty text don't, but 0 does. */
export const hasDisplayContent = (value: ReactNode): boolean =>
  value !== null && value !== undefined && value !== false && value !== ""
