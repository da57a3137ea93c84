import type { ReactNode } from "react"

export const IconTile = ({ children }: { readonly children: ReactNode }) => (
  <span className="flex size-8 shrink-0 items-center justify-center rounded bg-icon-plate">{children}</span>
)
