import type { AdHocBehavior } from "#contract/capture/recording-mode.ts"
import { manualStartBlockedContent, type ManualStartBlockedReason } from "#contract/capture/start-refusal.ts"
import type { ChipFacts } from "./chip-model.ts"

export type ChipOutcome =
  | { readonly kind: "started" }
  | { readonly kind: "waiting_for_call"; readonly onJoin: "auto" | "prompt" }
  | { readonly kind: "opened_desktop" }
  | { readonly kind: "refused"; readonly reason: "in_flight" | "mode_unknown" | "mode_changed" }
  | { readonly kind: "failed"; readonly reason: "join_failed" | "start_failed" | "start_blocked" }

export const CHIP_STARTED: ChipOutcome = { kind: "started" }
export const CHIP_JOIN_FAILED: ChipOutcome = { kind: "failed", reason: "join_failed" }
export const CHIP_START_FAILED: ChipOutcome = { kind: "failed", reason: "start_failed" }
/** The recording controls have told the user why, so the chip doesn't. */
export const CHIP_START_BLOCKED: ChipOutcome = { kind: "failed", reason: "start_blocked" }

export const ADD_ORVO_FAILED_TOAST = { title: "Couldn't add Orvo", description: "Please try again." }
export const ADD_ORVO_NOTETAKER_TOAST = {
  title: "Couldn't add Orvo",
  description: "This meeting is set to Notetaker, so Orvo transcribes it on this computer.",
}

export const refusedOutcome = (reason: Extract<ChipOutcome, { kind: "refused" }>["reason"]): Promise<ChipOutcome> =>
  Promise.resolve({ kind: "refused", reason })

export const waitingForCall = (behavior: AdHocBehavior): ChipOutcome => ({
  kind: "waiting_for_call",
  onJoin: behavior === "always_on" ? "auto" : "prompt",
})

export const blockedStartOutcome = (reason: ManualStartBlockedReason, behavior: AdHocBehavior): ChipOutcome => {
  if (reason === "meeting_not_active") return waitingForCall(behavior)
  const isExplained =
    reason === "permission_missing" || reason === "already_recording" || manualStartBlockedContent(reason, null)
  return isExplained ? CHIP_START_BLOCKED : CHIP_START_FAILED
}

export const refusalToast = (facts: Pick<ChipFacts, "lookupMode" | "surface">, link: string, modeChanged: boolean) => {
  const lookup = facts.lookupMode(link)
  const isNotetakerMeeting = lookup.status === "known" && lookup.matchedMeeting && lookup.mode === "notetaker"
  return modeChanged && facts.surface === "desktop" && isNotetakerMeeting
    ? ADD_ORVO_NOTETAKER_TOAST
    : ADD_ORVO_FAILED_TOAST
}
