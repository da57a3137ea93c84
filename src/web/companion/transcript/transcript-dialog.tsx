import type { ReactElement } from "react"
import { Popover, PopoverAnchor } from "#design-system/menus/popover.tsx"
import { dialogOnDemand } from "#web/base/code-on-demand.tsx"
import type { TranscriptDialogContentProps } from "./transcript-dialog-content.tsx"

const TranscriptDialogContent = dialogOnDemand(
  async () => (await import("./transcript-dialog-content.tsx")).TranscriptDialogContent,
)

export interface TranscriptDialogProps extends Omit<TranscriptDialogContentProps, "sessionId"> {
  /** Null keeps it closed. Wrapping the anchor from the start spares it a remount when the session becomes known. */
  readonly sessionId: string | null
  /** One element that takes a ref. */
  readonly anchor: ReactElement
}

/** The live transcript in a popover above its anchor. */
export const TranscriptDialog = ({ anchor, sessionId, ...props }: TranscriptDialogProps) => (
  <Popover open={props.open && sessionId !== null} onOpenChange={props.onOpenChange}>
    <PopoverAnchor asChild>{anchor}</PopoverAnchor>
    {sessionId !== null && <TranscriptDialogContent sessionId={sessionId} {...props} />}
  </Popover>
)
