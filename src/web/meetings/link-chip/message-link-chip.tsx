import { useMemo } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { useFocusRecovery } from "#design-system/hooks/use-focus-recovery.ts"
import { useChatChipActionsContext } from "./chat-chip-actions-context.tsx"
import { ChipControl } from "./chip-control.tsx"
import { buildLinkChip, chipCaption, type LinkChip, meetingLinkOfMessage } from "./chip-model.ts"
import type { ChatChipActions } from "./use-chat-chip-actions.ts"
import { useChipHandlers } from "./use-chip-handlers.ts"
import { type ChipMessage, useChipTracking } from "./use-chip-tracking.ts"

interface ShownChipProps {
  readonly actions: ChatChipActions
  readonly link: string
  readonly threadId: string
  readonly chip: LinkChip
}

/** The title is isolated: one in a right-to-left script would otherwise reorder the times after it. */
const Caption = ({ text }: { readonly text: string }) => {
  const titleEnd = text.includes(" · ") ? text.lastIndexOf(" · ") : text.length
  return (
    <p title={text} className="mb-1.5 max-w-full truncate type-micro text-muted-foreground">
      <bdi>{text.slice(0, titleEnd)}</bdi>
      {text.slice(titleEnd)}
    </p>
  )
}

const ShownChip = ({ actions, link, threadId, chip }: ShownChipProps) => {
  const { notice, ...handlers } = useChipHandlers(actions, link, threadId, chip)
  const caption = chipCaption(actions, link)
  return (
    <div className="ms-auto mt-2 flex w-3/5 flex-col items-end text-end outline-hidden" {...useFocusRecovery()}>
      {caption !== null && <Caption text={caption} />}
      <ChipControl model={chip.model} isInFlight={actions.isInFlight(link)} {...handlers} />
      <output aria-live="polite" className="type-micro text-pretty text-muted-foreground not-empty:mt-1.5">
        {notice?.text}
      </output>
      {notice?.offersSettings && (
        <Button variant="link" className="h-6 p-0 type-compact" onClick={() => actions.openMeetingSettings()}>
          Open meeting settings
        </Button>
      )}
    </div>
  )
}

export const MessageLinkChip = (message: ChipMessage) => {
  const actions = useChatChipActionsContext()
  const link = useMemo(() => meetingLinkOfMessage(message.content), [message.content])
  const chip = buildLinkChip(actions, link)
  useChipTracking(message, actions, link, chip)
  if (!actions || link === null || !chip || chip.model.kind === "unavailable") return null
  return <ShownChip actions={actions} link={link} threadId={message.threadId} chip={chip} />
}
