import { LiveAnnouncer } from "#design-system/status/live-announcer.tsx"
import { CardIconButton, type CardIconButtonProps } from "./card-icon-button.tsx"

export interface CopyMessageButtonProps extends Pick<CardIconButtonProps, "tooltipSide"> {
  readonly isCopied: boolean
  readonly onCopy: () => void
}

export const CopyMessageButton = ({ isCopied, onCopy, tooltipSide }: CopyMessageButtonProps) => (
  <>
    <CardIconButton
      icon={isCopied ? "ph:check" : "ph:copy"}
      tooltip={isCopied ? "Copied!" : "Copy"}
      tooltipSide={tooltipSide}
      aria-label="Copy message"
      onClick={() => onCopy()}
    />
    <LiveAnnouncer text={isCopied ? "Copied" : ""} />
  </>
)
