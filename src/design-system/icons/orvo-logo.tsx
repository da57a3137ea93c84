import type { ComponentProps } from "react"
import { cn } from "../styles/cn.ts"

/** The mark's two parts in its 24 × 24 view box, also the starting point for animations. */
export const MARK_BAR = { x1: 3, x2: 21, y: 18, strokeWidth: 2.6 } as const
export const MARK_BAR_PATH = `M${MARK_BAR.x1} ${MARK_BAR.y}H${MARK_BAR.x2}`
export const MARK_DOT = { cx: 16, cy: 10.9, r: 3.8 } as const

export interface OrvoLogoProps extends ComponentProps<"svg"> {
  /** Without one the mark is decoration. */
  readonly label?: string | undefined
}

export const OrvoLogo = ({ label, className, ...props }: OrvoLogoProps) => (
  <svg
    viewBox="0 0 24 24"
    fill="none"
    focusable="false"
    className={cn("block size-6 flex-none", className)}
    {...(label ? { role: "img", "aria-label": label } : { "aria-hidden": true })}
    {...props}
  >
    <path d={MARK_BAR_PATH} strokeWidth={MARK_BAR.strokeWidth} strokeLinecap="round" className="stroke-foreground" />
    <circle {...MARK_DOT} className="fill-primary" />
  </svg>
)
