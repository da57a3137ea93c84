import type { CompanionCallStatus, PromptSurface } from "#web/api/assistance/companion.ts"

interface SurfaceFacts {
  readonly callState: CompanionCallStatus | null
  readonly isUpcoming: boolean
  readonly isLiveMeeting: boolean
  readonly isDontRecord: boolean
}

/** Where a thread offers its quick prompts. */
export const promptSurface = ({ callState, isDontRecord, isLiveMeeting, isUpcoming }: SurfaceFacts): PromptSurface => {
  if (isDontRecord || callState === "ended") return "composer"
  if (callState === "live") return "in_call_chips"
  if (isUpcoming) return "upcoming_chips"
  return callState === "removed" && isLiveMeeting ? "in_call_chips" : "composer"
}
