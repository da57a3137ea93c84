import type { ReactNode } from "react"
import { cn } from "#design-system/styles/cn.ts"
import { ControlSlot, ROW_CLASSES, ROW_TIME_CLASSES, RowBody } from "./row-parts.tsx"

export interface MeetingRowProps {
  readonly title: string
  readonly timeLabel: string
  readonly live: boolean
  readonly control?: ReactNode
  /** Hides the control until the row is hovered or holds the focus. */
  readonly revealControl: boolean
  readonly onActivate: (() => void) | null
  readonly activateLabel: string
}

/** The row that a `renderRow` of the calendar list draws. */
export const MeetingRow = ({ timeLabel, live, control, revealControl, ...body }: MeetingRowProps) => (
  <div className={cn(ROW_CLASSES, "ps-6.5")}>
    <span
      aria-hidden
      className={cn(
        "pointer-events-none absolute inset-y-3 start-3.5 w-0.5 rounded-full",
        live ? "bg-status-live" : "bg-border",
      )}
    />
    <RowBody {...body}>
      <span className={ROW_TIME_CLASSES}>{timeLabel}</span>
    </RowBody>
    <ControlSlot revealOnHover={revealControl}>{control}</ControlSlot>
  </div>
)
