import { optionalOnDemand } from "#web/base/code-on-demand.tsx"
import type { ChipMessage } from "./use-chip-tracking.ts"

const MessageLinkChip = optionalOnDemand(async () => (await import("./message-link-chip.tsx")).MessageLinkChip)

/**
 * The footer of a user's message, which turns a meeting link in it into an action. Give it the message row's whole
 * width. A message without any URL neither loads the chip's code nor renders again when the meetings change.
 */
export const MeetingLinkJoinChip = (message: ChipMessage) =>
  /https?:\/\//i.test(message.content) ? <MessageLinkChip {...message} /> : null
