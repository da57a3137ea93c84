import type { ReactNode } from "react"
import { TOAST_SHADOW_ROOM } from "#contract/overlay/overlay-measures.ts"

const { bottom, left, right, top } = TOAST_SHADOW_ROOM

interface ToastFrameProps {
  readonly width: number
  readonly minHeight?: number | undefined
  readonly children: ReactNode
}

/** The transparent area around a toast's card, at the window's right edge. */
export const ToastFrame = ({ children, minHeight, width }: ToastFrameProps) => (
  <div
    className="ml-auto box-content"
    style={{ width, minHeight, padding: `${top}px ${right}px ${bottom}px ${left}px` }}
  >
    {children}
  </div>
)
